import { shallowReactive } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { keptDays } from '@/both/platform/protocol'
import type { KeptCall, Origin } from '../connection/outbox'
import { changeKept, keep, kept } from '../device/database'
import { plain } from '../device/plain'
import { channelTo } from '../device/tabs'

/** What stands on the device of forms that were neither saved nor discarded, by account and purpose. */
export interface KeptDraft {
  value: unknown
  /** What the form was filled with when it was opened. */
  begun?: unknown
  /** Of the record that the form was filled from. */
  version?: string
  /** Of the new record that it has made already. */
  madeId?: string
  /** As a question names it: "este plan". */
  what?: string
  at: number
  /** It had been sent, and the server did not take it. */
  refusal?: string
  /** Of the call that has sent it. A correction was opened with that version. */
  seed?: string
}

export const keptFor = keptDays * 24 * 3_600_000

/** Reactive: an agenda shows which workouts are begun. */
const drafts = shallowReactive(new Map<string, KeptDraft>())

/** The tabs of a browser know of each other's drafts. */
const otherTabs = channelTo('drafts')
otherTabs?.addEventListener('message', ({ data }: MessageEvent<[key: string, draft?: KeptDraft]>) => note(...data))

/** Screens fill their fields when they are made, so the router waits for this. */
export const draftsReady = Promise.all([kept<KeptDraft>('drafts'), kept<KeptCall>('calls')]).then(([found, calls]) => {
  // A page that ended right after a save has left it in the form too. What is refused comes back from its call.
  const isSent = (key: string, draft: KeptDraft) => [...calls.values()].some(({ from, at }) =>
    from && 'draft' in from && from.draft === key && isSame(from.begun, draft.begun) && draft.at <= at)
  for (const [key, draft] of found) {
    // A page that has been quicker knows better.
    if (drafts.has(key)) continue
    if (Date.now() - draft.at < keptFor && !isSent(key, draft)) drafts.set(key, draft)
    else void takeOff(key, draft)
  }
})

/** Only the version that this tab knows of: one that has slept must not take away what another has written since. */
const takeOff = (key: string, { at }: KeptDraft) =>
  changeKept<KeptDraft>('drafts', key, (stored) => (stored && stored.at > at ? stored : undefined))

function note(key: string, draft?: KeptDraft): void {
  if (draft) drafts.set(key, draft)
  else drafts.delete(key)
}

/** Those that the device has refused, as a full one does: they go with their page. */
const unkept = shallowReactive(new Set<string>())

export const isOnDevice = (key: string): boolean => drafts.has(key) && !unkept.has(key)

export const draftKey = (accountId: string | undefined, purpose: string): string => `${accountId} ${purpose}`

export const keptDraft = (key: string): KeptDraft | undefined => drafts.get(key)

/** From these forms something is just going out. */
export const goingOut = new Set<string>()

/** Of several that were refused the others wait behind the first. */
const behind = (key: string, seed = '') => `${key}+${seed}`

/** What a form opens with. */
export function nextDraft(key: string): KeptDraft | undefined {
  const [place, next] = [...drafts].find(([each]) => each.startsWith(behind(key))) ?? []
  if (place && next && !drafts.has(key)) {
    dropDraft(place)
    keepDraft(key, next)
  }
  return keptDraft(key)
}

/** All that this account has begun on this device, in other tabs and on earlier visits too. */
export const draftsOf = (accountId: string): [key: string, draft: KeptDraft][] =>
  [...drafts].filter(([key]) => key.startsWith(draftKey(accountId, '')))

export function keepDraft(key: string, draft: Omit<KeptDraft, 'at'>): void {
  const dated = plain({ ...draft, at: Date.now() })
  note(key, dated)
  void keep('drafts', key, dated).then((isTaken) => (isTaken ? unkept.delete(key) : unkept.add(key)))
  otherTabs?.postMessage([key, dated])
}

/** The latest that is being taken off the device; all before it have gone by then. */
let dropping: Promise<void> | undefined
export const draftsDropped = async (): Promise<void> => dropping

export function dropDraft(key: string): void {
  const known = drafts.get(key)
  if (!known) return
  note(key)
  dropping = takeOff(key, known)
  otherTabs?.postMessage([key])
}

/** Nobody could open the form of a record that is gone: what was typed into it waits in that of a new one. */
export const isForGone = (kind?: RefusalKind): boolean => kind === 'recordGone' || kind === 'sessionGone'

/** Whether a form was opened on what another had sent. Records do not hold all of it as it was typed. */
const isOver = (later: Pick<KeptDraft, 'begun' | 'version'>, earlier: Pick<KeptDraft, 'value' | 'seed'>): boolean =>
  isSame(later.begun, earlier.value) || (!!earlier.seed && earlier.seed === later.version)

/**
 * What was sent and refused is a draft again, unless a newer one stands there: only texts join. Says whether it is. It
 * may stand there itself, where its page has ended before it was taken out of the field.
 */
export async function giveBack(
  { draft, anew, settledBy, ...held }: Origin, refusal: string, kind?: RefusalKind,
): Promise<boolean> {
  if (kind && kind === settledBy) return false
  await draftsReady
  const isNew = isForGone(kind) && !!anew
  const place = isNew ? anew : draft
  const stored = keptDraft(place)
  // Both the text and its correction were sent, and refused.
  const isCorrected = !!stored && isOver(held, stored)
  // Whoever has gone back to the former text, sent or not, has it.
  if (isCorrected && isSame(stored.begun, held.value)) {
    dropDraft(place)
    return false
  }
  const from = isCorrected ? stored : isNew ? { what: held.what } : held
  const give = (value: unknown, at = place) => keepDraft(at, { ...from, value, refusal, seed: held.seed })
  // The form would take it for what it is sending, and lose one of the two.
  if (goingOut.has(place)) give(held.value, behind(place, held.seed))
  else if (!stored || isCorrected || isSame(stored.value, held.value)) give(held.value)
  else if (typeof stored.value === 'string' && typeof held.value === 'string') give(`${held.value}\n${stored.value}`)
  // Its correction has yet to be sent, and changes what the record still holds.
  else if (isOver(stored, held)) give(stored.value)
  else if (anew) give(held.value, behind(place, held.seed))
  else return false
  return true
}
