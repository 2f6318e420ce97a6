import { computed, shallowReactive } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'
import { keep, kept } from '../device/database'
import { plain } from '../device/plain'
import { draftsDropped, type KeptDraft } from '../drafts/kept'
import { waitingFiles } from '../files/waiting'

/** A call as it is stored on the device, until the server has answered. */
export interface KeptCall {
  /** The idempotency key. The ids of new documents begin with it. */
  seed: string
  name: string
  args: readonly unknown[]
  /** The account that has made the call. No other may send it or see its changes. */
  accountId: string
  /** When the person made the call. Calls are sent in this order. */
  at: number
  /** The time of the first try. The server then remembers the call for `keptDays`. An unsent call may wait longer. */
  sentAt?: number
  /** The number of pages that have sent the call. */
  pages?: number
  /** The tab in which the call was made (`tabs.ts`). */
  tab?: string
  /**
   * The form to which the content returns if the call is refused after its screen has gone on. Without a form, only the
   * name `what` is shown.
   */
  from?: Origin | { what: string }
}

/** The draft that was sent, with its content at that moment. */
export interface Origin extends Omit<KeptDraft, 'at' | 'refusal'> {
  draft: string
  /** The key of the draft for a new record, which gets the content if its own record was deleted. */
  anew?: string
  /** The kind of refusal that makes the content obsolete: it is not restored then. */
  settledBy?: RefusalKind
}

let current: { from?: KeptCall['from']; taken?(seed: string): void } = {}

/**
 * Marks all calls that `act` makes synchronously with the origin of their content. `taken` is called with the seed of
 * such a call, which then stores the content itself.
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

/** Returns the origin for a call that is stored in the same tick. */
export function currentOrigin(seed: string): KeptCall['from'] {
  const { from, taken } = current
  if (taken) queueMicrotask(() => taken(seed))
  return from && 'draft' in from ? { ...from, seed } : from
}

export interface Outbox {
  sent(call: KeptCall): void
  /** `isPutBy` means that the call was not answered, and stays on the device for the next login. */
  ended(seed: string, isPutBy: boolean): void
}

/** Calls that take so long that their screens have gone on. */
const late = shallowReactive(new Map<string, KeptCall>())

/**
 * The number of changes that still have to reach the server. Calls that are answered quickly never count, and a photo
 * counts together with the call that announces it.
 */
export const waitingCalls = computed(() => new Set([...late.keys(), ...waitingFiles]).size)

export const waitingText = computed(() =>
  `${waitingCalls.value} ${waitingCalls.value === 1 ? 'cambio' : 'cambios'} por enviar`)

export const countLate = (call: KeptCall): void => void late.set(call.seed, call)

/** The call that was sent last. Messages of success are about this one. */
let latest: KeptCall | undefined

/** True if the latest call, or a photo that it names, has not reached the server. Earlier calls are sent before it. */
export function isLatestWaiting(): boolean {
  const named = JSON.stringify(latest?.args ?? [])
  return late.size > 0 || [...waitingFiles].some((id) => named.includes(id))
}

/** Returns the entry in `meanings` for the last waiting call about a document, by the method's name. */
export function lastWaiting<Meaning>(id: string, meanings: Record<string, Meaning>): Meaning | undefined {
  const last = [...late.values()].findLast(({ name, args }) => name in meanings && args[0] === id)
  return last && meanings[last.name]
}

/** Returns the contents that a draft has sent and the server has not accepted yet. */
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
    // The draft is deleted first: until then, the next page recognises it as sent by the stored call.
    if (!isPutBy) void draftsDropped().then(() => dropCall(seed))
  },
}

/**
 * Removes lost pictures from waiting calls and from the contents that may return to a form, where they would be missing
 * for ever. A call that had no other content is deleted.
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

/** Returns an account's stored calls. Another tab may send some too, which does no harm: they are idempotent. */
export async function leftCalls(accountId: string): Promise<KeptCall[]> {
  const calls = [...(await kept<KeptCall>('calls')).values()]
  return calls.filter((call) => call.accountId === accountId).toSorted((one, other) => one.at - other.at)
}
