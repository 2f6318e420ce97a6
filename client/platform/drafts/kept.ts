import { shallowReactive } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { keptDays } from '@/both/platform/protocol'
import type { KeptCall, Origin } from '../connection/outbox'
import { changeKept, keep, kept } from '../device/database'
import { plain } from '../device/plain'
import { channelTo } from '../device/tabs'

/** An unsaved draft as it is stored on the device, by account and purpose. */
export interface KeptDraft {
  value: unknown
  /** The values with which the form was opened. */
  begun?: unknown
  /** The version of the record with which the form was opened. */
  version?: string
  /** The id of the new record, if an earlier send has created it. */
  madeId?: string
  /** The draft's name in questions, such as "este plan". */
  what?: string
  at: number
  /** The reason why the server refused the draft, if it was sent. */
  refusal?: string
  /** The seed of the call that sent the draft. A form that was opened after that call has it as its `version`. */
  seed?: string
}

export const keptFor = keptDays * 24 * 3_600_000

/** Reactive, since the agenda shows which workouts have been started. */
const drafts = shallowReactive(new Map<string, KeptDraft>())

/** The channel that tells the browser's other tabs of each change to a draft. */
const otherTabs = channelTo('drafts')
otherTabs?.addEventListener('message', ({ data }: MessageEvent<[key: string, draft?: KeptDraft]>) => note(...data))

/** The router waits for this: screens fill their fields as soon as they are created. */
export const draftsReady = Promise.all([kept<KeptDraft>('drafts'), kept<KeptCall>('calls')]).then(([found, calls]) => {
  // A page that ended right after a send has left both the draft and its call. Only the call is needed: it restores the
  // content if it is refused.
  const isSent = (key: string, draft: KeptDraft) => [...calls.values()].some(({ from, at }) =>
    from && 'draft' in from && from.draft === key && isSame(from.begun, draft.begun) && draft.at <= at)
  for (const [key, draft] of found) {
    // This page or another tab has stored a newer draft while this one was loading.
    if (drafts.has(key)) continue
    if (Date.now() - draft.at < keptFor && !isSent(key, draft)) drafts.set(key, draft)
    else void deleteStored(key, draft)
  }
})

/** Deletes a draft on the device, unless another tab has stored a newer one while this tab was asleep. */
const deleteStored = (key: string, { at }: KeptDraft) =>
  changeKept<KeptDraft>('drafts', key, (stored) => (stored && stored.at > at ? stored : undefined))

function note(key: string, draft?: KeptDraft): void {
  if (draft) drafts.set(key, draft)
  else drafts.delete(key)
}

/** Drafts that the device could not store, for example because it is full. They are lost with the page. */
const unkept = shallowReactive(new Set<string>())

export const isOnDevice = (key: string): boolean => drafts.has(key) && !unkept.has(key)

export const draftKey = (accountId: string | undefined, purpose: string): string => `${accountId} ${purpose}`

export const keptDraft = (key: string): KeptDraft | undefined => drafts.get(key)

/** Keys of the drafts that are being sent. */
export const beingSent = new Set<string>()

/** Returns the key under which a refused draft waits while its form has another one. */
const behind = (key: string, seed = '') => `${key}+${seed}`

/** Returns the draft that a form opens with: its own, or else the first that waits behind it. */
export function nextDraft(key: string): KeptDraft | undefined {
  const [place, next] = [...drafts].find(([each]) => each.startsWith(behind(key))) ?? []
  if (place && next && !drafts.has(key)) {
    dropDraft(place)
    keepDraft(key, next)
  }
  return keptDraft(key)
}

/** Returns all drafts of an account on this device, including those of other tabs and earlier visits. */
export const draftsOf = (accountId: string): [key: string, draft: KeptDraft][] =>
  [...drafts].filter(([key]) => key.startsWith(draftKey(accountId, '')))

export function keepDraft(key: string, draft: Omit<KeptDraft, 'at'>): void {
  const dated = plain({ ...draft, at: Date.now() })
  note(key, dated)
  void keep('drafts', key, dated).then((isTaken) => (isTaken ? unkept.delete(key) : unkept.add(key)))
  otherTabs?.postMessage([key, dated])
}

/** The latest deletion on the device. All earlier ones are done when it settles. */
let dropping: Promise<void> | undefined
export const draftsDropped = async (): Promise<void> => dropping

export function dropDraft(key: string): void {
  const known = drafts.get(key)
  if (!known) return
  note(key)
  dropping = deleteStored(key, known)
  otherTabs?.postMessage([key])
}

/** True if the form's record was deleted. The draft then moves to the form of a new record. */
export const isRecordGone = (kind?: RefusalKind): boolean => kind === 'recordGone' || kind === 'sessionGone'

/**
 * True if `later` is a correction of `earlier`: its form was opened with what `earlier` had sent. The seed is compared
 * too, because records do not store every value as it was typed.
 */
const isCorrectionOf = (
  later: Pick<KeptDraft, 'begun' | 'version'>, earlier: Pick<KeptDraft, 'value' | 'seed'>,
): boolean =>
  isSame(later.begun, earlier.value) || (!!earlier.seed && earlier.seed === later.version)

/**
 * Turns the content of a refused call into a draft again, and tells whether it did. If the form has a newer draft, two
 * texts are joined, and other content waits behind it where `anew` is given. The draft may also still be stored from
 * before the call, if its page ended too early to delete it.
 */
export async function giveBack(
  { draft, anew, settledBy, ...held }: Origin, refusal: string, kind?: RefusalKind,
): Promise<boolean> {
  if (kind && kind === settledBy) return false
  await draftsReady
  const isNew = isRecordGone(kind) && !!anew
  const place = isNew ? anew : draft
  const stored = keptDraft(place)
  // Both the stored draft and its correction were sent and refused.
  const isCorrected = !!stored && isCorrectionOf(held, stored)
  // The correction was back at the original text, which the record still has.
  if (isCorrected && isSame(stored.begun, held.value)) {
    dropDraft(place)
    return false
  }
  const from = isCorrected ? stored : isNew ? { what: held.what } : held
  const give = (value: unknown, at = place) => keepDraft(at, { ...from, value, refusal, seed: held.seed })
  // While a form is being sent, it would mistake a draft under its own key for the one that it is sending.
  if (beingSent.has(place)) give(held.value, behind(place, held.seed))
  else if (!stored || isCorrected || isSame(stored.value, held.value)) give(held.value)
  else if (typeof stored.value === 'string' && typeof held.value === 'string') give(`${held.value}\n${stored.value}`)
  // The stored draft is an unsent correction of the refused one: it now starts from what the record still has.
  else if (isCorrectionOf(stored, held)) give(stored.value)
  else if (anew) give(held.value, behind(place, held.seed))
  else return false
  return true
}
