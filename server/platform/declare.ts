import type { z } from 'zod'
import { type Caller, type Newcomer, notAllowed, type Trainee, type Trainer } from '@/both/platform/caller'
import type { CallMarks } from '@/both/platform/protocol'
import type { Identity } from './connection/identity'
import type { Account } from './database/documents/types'
import type { Query } from './live/liveQuery'
import type { Services } from './services'
import type { TransactionContext } from './transaction'

/** The callers for whom a method or a publication can be declared. */
export interface Callers {
  anyone: Caller
  /** Everybody who is signed in, with or without a record. */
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
  /** Resolves when the page's connection is closed. */
  readonly gone: Promise<undefined>
  readonly identity: Identity
  /** The account of an unfinished sign-up on this page, with its stored password hash. */
  signedUp?: Pick<Account, '_id' | 'password'>
}

export interface Context<W extends Who = 'anyone'> extends TransactionContext, CallMarks {
  caller: Callers[W]
  connection: CallingPage
}

/** The context of functions that methods of trainers and of clients share. */
export type MemberContext = TransactionContext & { caller: Callers['member'] }

export interface PublicationContext<W extends Who = 'anyone'> extends Services {
  caller: Callers[W]
  /**
   * Reads documents that decide what is published. When one of them changes, the publication is evaluated again, so
   * name only the fields that matter.
   */
  follow<T>(query: Query<T>): Promise<T[]>
  /** Evaluates the publication again after the next full hour. For what changes at midnight, in most time zones. */
  againNextHour(): void
}

export type Output<A extends readonly z.ZodType[]> = { [I in keyof A]: z.output<A[I]> }
type Input<A extends readonly z.ZodType[]> = Shortened<{ -readonly [I in keyof A]: z.input<A[I]> }>
/** Lets callers leave out optional arguments at the end. */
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
   * True if later calls of the same page need not wait for this one. Only a few such calls run at once. Methods that
   * wait for an outside service give its name and are counted separately, so that a service that hangs blocks no
   * others.
   */
  unordered?: boolean | string
  /**
   * True for calls without an idempotency key: a repeated one runs again. For methods that sign in or out, that answer
   * with a secret, or that may run twice without harm, such as one that marks something as seen. Pages call them with
   * `ask`.
   */
  anew?: boolean
  /**
   * True if pending calls are not stored on the device. For methods that only matter at this moment, since they read,
   * pay, or take a secret. Pages call them with `ask`.
   */
  fleeting?: boolean
  /** True if long messages are accepted, for what trainers write over weeks, such as whole programs. */
  long?: boolean
  /** Only for types: the arguments that a page passes. */
  input?: I
}

type Options = Pick<Method, 'unordered' | 'anew' | 'fleeting' | 'long'>

/** The options that pages have to know before a call. They are a part of the method's type. */
type Told<W extends Who, O> = { who: W } & Pick<O, Extract<keyof O, 'anew' | 'fleeting'>>

/** Declares a method that pages call by name. Its arguments are checked before it runs. */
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

/** Declares documents that pages subscribe to by name. Callers other than `who` get nothing. */
export function publication<W extends Who, const A extends readonly z.ZodType[]>(
  who: W,
  args: A,
  queries: (context: PublicationContext<W>, ...args: Output<A>) => Promise<Query[]> | Query[],
): Publication<Input<A>> {
  return { who, args: [...args], queries: queries as unknown as Publication['queries'] }
}

/** Refuses a record id that a page has sent, unless it is the caller's own. */
export function expectOwn(named: string | undefined, own: string): void {
  if (named !== undefined && named !== own) throw notAllowed()
}
