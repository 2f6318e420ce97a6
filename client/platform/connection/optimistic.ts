import { callerOf, type Trainee, type Trainer } from '@/both/platform/caller'
import type { MutationContext, ServerOperations } from '@/both/platform/mutation'
import { marksOf } from '@/both/platform/protocol'
import type { Store } from '@/both/platform/store'
import { randomId } from '../randomId'
import type { Cache } from './cache'
import type { KeptCall, Outbox } from './outbox'
import { CallError, type Login, type ServerConnection } from './serverConnection'

export type AnyMutation = (
  context: MutationContext<Trainer | Trainee>, ...args: readonly unknown[]
) => Promise<unknown>

let mutations: ReadonlyMap<string, AnyMutation> = new Map()

/** Sets the mutations, which load only for people with a login (`mutations.ts`), and replays pending calls. */
export function setMutations(found: typeof mutations): void {
  mutations = found
  void applyAgain()
}

interface Page {
  cache: Cache
  connection: ServerConnection
  login(): Login | undefined
  /** Stores the calls until they are answered. Without it they are lost with the page. */
  outbox?: Outbox
}

/** A pending call with its optimistic changes. */
interface PendingCall extends Pick<KeptCall, 'name' | 'args' | 'seed' | 'at'> {
  page: Page
  handle: object
  end(): void
}
/** All pending calls, in the order in which people made them. */
const pending = new Set<PendingCall>()

const leftToServer: ServerOperations = {
  NtfGeneric() {},
  recalculateComplianceClient() {},
  insertRecentTask() {},
}

/** Calls a method of the server, and shows the changes of its mutation until the answer. */
export const callAtOnce = (page: Page, name: string, args: readonly unknown[]): Promise<unknown> =>
  carryThrough(page, newCall(name, args))

export const newCall = (name: string, args: readonly unknown[]) => ({
  seed: randomId(),
  name,
  // A copy as the server will get it: screens go on changing their objects, and reactive ones cannot be cloned.
  args: JSON.parse(JSON.stringify(args)) as unknown[],
  at: nextMoment(),
})

let latest = 0
/** Returns a different time for each call, since stored calls are sent in the order of these times. */
const nextMoment = () => (latest = Math.max(Date.now(), latest + 1))

export const isUnderWay = (seed: string): boolean => [...pending].some((call) => call.seed === seed)

type Carried = Omit<KeptCall, 'accountId'> & Partial<Pick<KeptCall, 'accountId'>>

/** Sends a call and shows its changes until the answer. `isLeft` marks a call of an earlier page. */
export async function carryThrough(page: Page, call: Carried, isLeft = false): Promise<unknown> {
  const { seed, name, args, accountId, sentAt, at } = call
  const { connection, outbox } = page
  // The device's clock may have been set back since that call.
  latest = Math.max(latest, at)
  const entry: PendingCall = { page, name, args, seed, at, ...applyAtOnce(page, call) }
  pending.add(entry)
  const kept = accountId !== undefined && outbox
    ? { accountId, sentAt, isLeft, sent: (at: number) => outbox.sent({ ...call, accountId, sentAt: at }) }
    : undefined
  let isPutBy = false
  try {
    return await connection.call(name, args, seed, kept)
  } catch (error) {
    isPutBy = error instanceof CallError && error.isPutBy
    // The person has signed out. Nobody else may be told the outcome, so this never settles.
    if (isPutBy) return new Promise(() => {})
    throw error
  } finally {
    pending.delete(entry)
    changes++
    entry.end()
    if (kept) outbox?.ended(seed, isPutBy)
  }
}

/** Counts each beginning and end of a call. */
let changes = 0
let rounds = 0

/** Replays all pending calls when documents arrive: until then, those of an earlier page had nothing to change. */
export async function applyAgain(): Promise<void> {
  const own = ++rounds
  const before = changes
  const isLatest = () => own === rounds
  const page = [...pending].at(-1)?.page
  await page?.cache.reapply([...pending].flatMap(reapplied), () => isLatest() && before === changes)
  // Only the latest of several simultaneous rounds starts another one.
  if (isLatest() && before !== changes) await applyAgain()
}

function reapplied({ page, name, args, seed, at, handle }: PendingCall) {
  const mutation = mutations.get(name)
  const caller = mutation && ownCaller(page.cache, page.login()?.accountId)
  if (!caller) return []
  const marks = marksOf(seed, instantOf(at))
  const run = (db: Store) => mutation({ db, caller, ...marks, server: leftToServer, isOptimistic: true }, ...args)
  return [{ handle, newId: marks.newId, run }]
}

const instantOf = (milliseconds: number) => new Date(milliseconds).toISOString()

/** Runs a call's mutation on the cache. The changes show until `end` is called. */
function applyAtOnce({ cache, login }: Page, { name, args, seed, at }: Carried) {
  changes++
  const mutation = mutations.get(name)
  const caller = mutation && ownCaller(cache, login()?.accountId)
  const marks = marksOf(seed, instantOf(at))
  const { handle, db, end } = cache.optimistic(marks.newId)
  if (!caller) return { handle, end }
  // No error to report: the page may lack documents that the mutation needs, and the server decides.
  mutation({ db, caller, ...marks, server: leftToServer, isOptimistic: true }, ...args).catch((error: unknown) => {
    if (import.meta.env.DEV) console.warn(`${name}, on the page alone:`, error)
  })
  return { handle, end }
}

/** Returns the caller as the server will see them, built from the cache. */
function ownCaller(cache: Cache, accountId: string | undefined): Trainer | Trainee | undefined {
  const account = cache.collection('accounts').get(accountId)
  if (!account) return undefined
  const isOwn = ({ userId }: { userId?: string }) => userId === accountId
  const caller = callerOf(account, {
    professional: cache.collection('professionals').findOne(isOwn),
    client: cache.collection('clients').findOne(isOwn),
  })
  return caller.kind === 'newcomer' ? undefined : caller
}
