import { computed, shallowReactive } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'
import { keep, kept } from '../device/database'
import { plain } from '../device/plain'
import { draftsDropped, type KeptDraft } from '../drafts/kept'
import { waitingFiles } from '../files/waiting'

/** A call as it stays on the device, from the press until the server has answered. */
export interface KeptCall {
  /** By it the server knows the call again, and new documents get their ids. */
  seed: string
  name: string
  args: readonly unknown[]
  /** Only this account sends it, and sees what it changes. */
  accountId: string
  /** The moment of the press: they go out in this order. */
  at: number
  /**
   * When it first went out. The server remembers it for `keptDays` from then on. A call that has never left the device
   * may wait for longer.
   */
  sentAt?: number
  /** How many pages have sent it. */
  pages?: number
  /** Where it was pressed (`tabs.ts`). */
  tab?: string
  /**
   * Where its content goes back to, should nobody wait for the answer any more when it is refused. What has none is
   * only named.
   */
  from?: Origin | { what: string }
}

/** A draft on the device, and what it held at the press. */
export interface Origin extends Omit<KeptDraft, 'at' | 'refusal'> {
  draft: string
  /** The draft of a new record of this kind, where it goes if its own record is gone. */
  anew?: string
  /** The refusal after which there is nothing left that it could be sent to. */
  settledBy?: RefusalKind
}

let current: { from?: KeptCall['from']; taken?(seed: string): void } = {}

/**
 * Calls that begin within `act`, before it waits for anything, know where their content came from. `taken` is told when
 * one of them has it, and stays on the device itself.
 */
export function sentFrom<T>(from: KeptCall['from'], act: () => T, taken?: (seed: string) => void): T {
  const outer = current
  current = { from, taken }
  try {
    return act()
  } finally {
    current = outer
  }
}

/** For a call that is kept in the same breath. */
export function currentOrigin(seed: string): KeptCall['from'] {
  const { from, taken } = current
  if (taken) queueMicrotask(() => taken(seed))
  return from && 'draft' in from ? { ...from, seed } : from
}

export interface Outbox {
  sent(call: KeptCall): void
  /** One that is put by stays on the device. */
  ended(seed: string, isPutBy: boolean): void
}

/** Those whose answer takes so long that nobody sits before the page for it any more. */
const late = shallowReactive(new Map<string, KeptCall>())

/**
 * How many changes this page has yet to bring to the server. One that is answered at once never counts, and a photo is
 * one with the call that announces it.
 */
export const waitingCalls = computed(() => new Set([...late.keys(), ...waitingFiles]).size)

/** The text of the sign that something waits. */
export const waitingText = computed(() =>
  `${waitingCalls.value} ${waitingCalls.value === 1 ? 'cambio' : 'cambios'} por enviar`)

export const countLate = (call: KeptCall): void => void late.set(call.seed, call)

/** The change that this page has sent last: the news of success is about it. */
let latest: KeptCall | undefined

/** Whether it has yet to reach the server, as changes do in their order, or a photo that it names. */
export function isLatestWaiting(): boolean {
  const named = JSON.stringify(latest?.args ?? [])
  return late.size > 0 || [...waitingFiles].some((id) => named.includes(id))
}

/** What the latest of these calls about a document means, if it has yet to reach the server. */
export function lastWaiting<Meaning>(id: string, meanings: Record<string, Meaning>): Meaning | undefined {
  const last = [...late.values()].findLast(({ name, args }) => name in meanings && args[0] === id)
  return last && meanings[last.name]
}

/** What a draft has sent, and the server has yet to take. */
export const waitingFrom = (draft: string): Origin[] =>
  [...late.values()].flatMap(({ from }) => (from && 'draft' in from && from.draft === draft ? from : []))

export const keepCall = (call: KeptCall): Promise<boolean> => keep('calls', call.seed, plain(call))
export const dropCall = (seed: string): Promise<boolean> => keep('calls', seed, undefined)
export const isKeptCall = async (seed: string): Promise<boolean> => (await kept('calls')).has(seed)

export const outbox: Outbox = {
  sent(call) {
    latest = call
    void keepCall({ ...call, pages: (call.pages ?? 0) + 1 })
  },
  ended(seed, isPutBy) {
    late.delete(seed)
    // By the call the next page knows that its draft was sent, should this one end before that has gone.
    if (!isPutBy) void draftsDropped().then(() => dropCall(seed))
  },
}

/**
 * What waits to go out names these pictures no more, nor does what may come back to its form: whoever is shown it would
 * miss them for ever. Where they were all that somebody had entered, nothing is left to be sent.
 */
export async function loseFiles(accountId: string, ids: readonly string[]): Promise<void> {
  const lost = new Set<unknown>(ids)
  for (const call of lost.size ? await leftCalls(accountId) : []) {
    const from = without(lost, call.from) as KeptCall['from']
    const isEmpty = from && 'draft' in from && !isSame(from, call.from) && isSame(from.value, from.begun)
    const args = call.args.map((value) => without(lost, value) ?? null)
    await (isEmpty ? dropCall(call.seed) : keepCall({ ...call, args, from }))
  }
}

function without(lost: ReadonlySet<unknown>, value: unknown): unknown {
  if (lost.has(value)) return undefined
  if (Array.isArray(value)) return value.filter((each) => !lost.has(each)).map((each) => without(lost, each))
  if (!isRecord(value) || value instanceof Blob) return value
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, without(lost, field)]))
}

/** What an earlier page of this account has left behind, and what another tab is sending right now: it does no harm. */
export async function leftCalls(accountId: string): Promise<KeptCall[]> {
  const calls = [...(await kept<KeptCall>('calls')).values()]
  return calls.filter((call) => call.accountId === accountId).toSorted((one, other) => one.at - other.at)
}
