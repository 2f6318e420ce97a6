import type { z } from 'zod'
import { type Caller, type Newcomer, notAllowed, type Trainee, type Trainer } from '@/both/platform/caller'
import type { CallMarks } from '@/both/platform/protocol'
import type { Identity } from './connection/identity'
import type { Account } from './database/documents/types'
import type { Query } from './live/liveQuery'
import type { Services } from './services'
import type { TransactionContext } from './transaction'

/** Who may call a method or open a publication. */
export interface Callers {
  anyone: Caller
  /** Signed in, with or without a record. */
  account: Newcomer | Trainer | Trainee
  trainer: Trainer
  /** The owner of a team. */
  owner: Trainer & { role: 'professional' }
  client: Trainee
  /** A trainer or a client. */
  member: Trainer | Trainee
}
export type Who = keyof Callers

const kinds: Record<Who, readonly Caller['kind'][]> = {
  anyone: ['visitor', 'newcomer', 'trainer', 'client'],
  account: ['newcomer', 'trainer', 'client'],
  trainer: ['trainer'],
  owner: ['trainer'],
  client: ['client'],
  member: ['trainer', 'client'],
}

export const admits = (who: Who, caller: Caller): boolean =>
  kinds[who].includes(caller.kind) && (who !== 'owner' || (caller.kind === 'trainer' && caller.role === 'professional'))

/** The page that calls, and who is signed in there. */
interface CallingPage {
  readonly address: string
  /** Settles when nobody waits for answers any more. */
  readonly gone: Promise<undefined>
  readonly identity: Identity
  /** The account that this page has just signed up, and that no role belongs to yet, with its password as stored. */
  signedUp?: Pick<Account, '_id' | 'password'>
}

export interface Context<W extends Who = 'anyone'> extends TransactionContext, CallMarks {
  caller: Callers[W]
  connection: CallingPage
}

/** What serves the methods of trainers and of clients alike. */
export type MemberContext = TransactionContext & { caller: Callers['member'] }

export interface PublicationContext<W extends Who = 'anyone'> extends Services {
  caller: Callers[W]
  /**
   * Reads documents that decide what is published. When one of them changes, the publication is worked out again:
   * name the fields that matter.
   */
  follow<T>(query: Query<T>): Promise<T[]>
}

export type Output<A extends readonly z.ZodType[]> = { [I in keyof A]: z.output<A[I]> }
type Input<A extends readonly z.ZodType[]> = Shortened<{ -readonly [I in keyof A]: z.input<A[I]> }>
/** Arguments at the end that may be missing need not be passed. */
type Shortened<T extends readonly unknown[]> = T extends [...infer Rest, infer Last]
  ? undefined extends Last
    ? T | Shortened<Rest>
    : T
  : T

export interface Method<I extends readonly unknown[] = readonly unknown[], R = unknown> {
  who: Who
  args: z.ZodType[]
  run(context: Context, ...args: never[]): Promise<R> | R
  /**
   * Later calls of the same connection need not wait for this one. Only a few such run at once; those that name what
   * they wait for are counted apart, so that a service which hangs holds up no others.
   */
  unordered?: boolean | string
  /**
   * It sets the connection's identity, answers with a secret, or may happen twice without harm, as what notes that
   * something has been seen: it is not remembered, and runs anew. Pages call it by `ask`.
   */
  anew?: boolean
  /**
   * It counts only now: it reads, pays, or takes a secret. Pages do not keep it on the device until it is answered, and
   * call it by `ask`.
   */
  fleeting?: boolean
  /** It takes what trainers write for weeks, such as whole programs. Others take short messages only. */
  long?: boolean
  /** For types only: what a page passes. */
  input?: I
}

type Options = Pick<Method, 'unordered' | 'anew' | 'fleeting' | 'long'>

/** What pages must know of a method before they call it, told by its type alone. */
type Told<W extends Who, O> = { who: W } & Pick<O, Extract<keyof O, 'anew' | 'fleeting'>>

/** A method that pages call by name. Its arguments are checked before it runs. */
export function method<W extends Who, const A extends readonly z.ZodType[], R, const O extends Options = object>(
  who: W,
  args: A,
  run: (context: Context<W>, ...args: Output<A>) => Promise<R> | R,
  options?: O,
): Method<Input<A>, Awaited<R>> & Told<W, O> {
  const declared = { who, args: [...args], run, ...options }
  return declared as unknown as Method<Input<A>, Awaited<R>> & Told<W, O>
}

export interface Publication<I extends readonly unknown[] = readonly unknown[]> {
  who: Who
  args: z.ZodType[]
  queries(context: PublicationContext, ...args: never[]): Promise<Query[]> | Query[]
  input?: I
}

/** Documents that pages subscribe to by name. Whoever it is not for receives nothing. */
export function publication<W extends Who, const A extends readonly z.ZodType[]>(
  who: W,
  args: A,
  queries: (context: PublicationContext<W>, ...args: Output<A>) => Promise<Query[]> | Query[],
): Publication<Input<A>> {
  return { who, args: [...args], queries: queries as unknown as Publication['queries'] }
}

/** Pages name whose record they want; it has to be the one that the login allows. */
export function expectOwn(named: string | undefined, own: string): void {
  if (named !== undefined && named !== own) throw notAllowed()
}
