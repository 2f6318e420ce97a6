import { callerOf, Refusal, type Trainee, type Trainer } from '@/both/platform/caller'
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

/** Visitors need none, so they come with a login (`mutations.ts`). Calls that were quicker show from now on. */
export function takeMutations(found: typeof mutations): void {
  mutations = found
  void applyAgain()
}

interface Page {
  cache: Cache
  connection: ServerConnection
  login(): Login | undefined
  /** Where calls stay until they are answered; without it they live as long as the page. */
  outbox?: Outbox
}

/** A call without an answer whose changes show. */
interface Shown extends Pick<KeptCall, 'name' | 'args' | 'seed' | 'at'> {
  page: Page
  handle: object
  end(): void
}
/** In the order of the presses. */
const shown = new Set<Shown>()

const leftToServer: ServerOperations = {
  NtfGeneric() {},
  recalculateComplianceClient() {},
  insertRecentTask() {},
}

/** Calls a method of the server. What its mutation writes shows at once, until the server has answered. */
export const callAtOnce = (page: Page, name: string, args: readonly unknown[]): Promise<unknown> =>
  carryThrough(page, newCall(name, args))

export const newCall = (name: string, args: readonly unknown[]) => ({
  seed: randomId(),
  name,
  // As the server will get them: a screen's own objects change on, and neither mutations nor the device can copy them.
  args: JSON.parse(JSON.stringify(args)) as unknown[],
  at: nextMoment(),
})

let latest = 0
/** No two presses have the same one: what waits on the device goes out in the order of these moments. */
const nextMoment = () => (latest = Math.max(Date.now(), latest + 1))

export const isUnderWay = (seed: string): boolean => [...shown].some((call) => call.seed === seed)

type Carried = Omit<KeptCall, 'accountId'> & Partial<Pick<KeptCall, 'accountId'>>

/** For a call that is new, or that an earlier page has left behind. */
export async function carryThrough(page: Page, call: Carried, isLeft = false): Promise<unknown> {
  const { seed, name, args, accountId, sentAt, at } = call
  const { connection, outbox } = page
  // The device's clock may have been set back since.
  latest = Math.max(latest, at)
  const entry: Shown = { page, name, args, seed, at, ...applyAtOnce(page, call) }
  shown.add(entry)
  const kept = accountId !== undefined && outbox
    ? { accountId, sentAt, isLeft, sent: (at: number) => outbox.sent({ ...call, accountId, sentAt: at }) }
    : undefined
  let isPutBy = false
  try {
    return await connection.call(name, args, seed, kept)
  } catch (error) {
    isPutBy = error instanceof CallError && error.isPutBy
    // Its screen belongs to somebody who has gone. Nobody else is told anything.
    if (isPutBy) return new Promise(() => {})
    throw error
  } finally {
    shown.delete(entry)
    changes++
    entry.end()
    if (kept) outbox?.ended(seed, isPutBy)
  }
}

/** How often a call has begun or ended. */
let changes = 0
let rounds = 0

/** Once there are more documents: a call that an earlier page has left behind comes before those that it changes. */
export async function applyAgain(): Promise<void> {
  const own = ++rounds
  const before = changes
  const isLatest = () => own === rounds
  const page = [...shown].at(-1)?.page
  await page?.cache.reapply([...shown].flatMap(reapplied), () => isLatest() && before === changes)
  // Of several at once the latest does it for all.
  if (isLatest() && before !== changes) await applyAgain()
}

function reapplied({ page, name, args, seed, at, handle }: Shown) {
  const mutation = mutations.get(name)
  const caller = mutation && ownCaller(page.cache, page.login()?.accountId)
  if (!caller) return []
  const marks = marksOf(seed, instantOf(at))
  const run = (db: Store) => mutation({ db, caller, ...marks, server: leftToServer, isOptimistic: true }, ...args)
  return [{ handle, newId: marks.newId, run }]
}

const instantOf = (milliseconds: number) => new Date(milliseconds).toISOString()

/** Runs a call's mutation on the cache. What it writes shows until the returned function is called. */
function applyAtOnce({ cache, login }: Page, { name, args, seed, at }: Carried) {
  changes++
  const mutation = mutations.get(name)
  const caller = mutation && ownCaller(cache, login()?.accountId)
  const marks = marksOf(seed, instantOf(at))
  const { handle, db, end } = cache.optimistic(marks.newId)
  if (!caller) return { handle, end }
  // The server decides; whatever the page cannot do for lack of documents is no failure.
  mutation({ db, caller, ...marks, server: leftToServer, isOptimistic: true }, ...args).catch((error: unknown) => {
    if (import.meta.env.DEV && !(error instanceof Refusal)) console.warn(`${name}, on the page alone:`, error)
  })
  return { handle, end }
}

/** The caller as the server will see them, as far as the cache tells. */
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
