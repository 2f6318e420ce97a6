import { computed, inject, type MaybeRefOrGetter, onScopeDispose, reactive, type Ref, ref, toValue, watch } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'
import { userId } from '../accounts/accounts'
import { sentFrom, waitingFrom } from '../connection/outbox'
import { plain } from '../device/plain'
import { kindOf } from '../reason'
import { beingSent, draftKey, dropDraft, keepDraft, type KeptDraft, keptDraft, nextDraft } from './kept'
import { mayReplace } from './replacing'
import { endGone, type Unsaved, unsavedHere, watchOver } from './unsaved'

/** Identifies a form. For a record's form these are its kind and its id, or no id for a new record. */
export type Purpose = string | readonly [kind: string, id: string | undefined]

export interface Draft<Value extends object> extends Unsaved {
  /** Plain data and files, to which the form's fields are bound. */
  readonly value: Value
  /** The values with which the form was opened. */
  readonly begun: Value
  /** The version of the record at that moment. A restored draft keeps it, even if the record is newer by now. */
  readonly version: string
  /** The id of the new record that an earlier send has created. The next send changes that record. */
  readonly madeId: string | undefined
  /** True for a draft of an earlier visit. `AppForm` says so, and offers to start again. */
  readonly isRestored: boolean
  /** The reason why the server refused the draft, if it did so after the screen or the page had gone on. */
  readonly refusal: string | undefined
  isGone(): boolean
  /** Resets the form, and deletes the draft on the device. */
  discard(): void
  /**
   * Sends the form: `draft.send((written) => busyCall('addRecipePrivate', written))`. The call has to begin at once, so
   * uploads go before `send`. It then stores the content on the device itself, and restores the form if it is refused,
   * even after a reload. Once it has succeeded, the form counts as unchanged.
   */
  send<Answer>(act: (written: Value) => Promise<Answer>): Promise<Answer>
}

/** The draft of a stored record, or of a new one. */
export interface RecordDraft<Stored, Value extends object> extends Draft<Value> {
  /**
   * A method that changes a stored record gets `opened` too, and refuses to overwrite what was saved since then. If the
   * person confirms, the call is repeated without it.
   */
  send<Answer>(act: (written: Value, opened: Opened<Stored, Value>) => Promise<Answer>): Promise<Answer>
  /** Deletes the record with `act`, and the draft with it. Returns whether that was done. */
  remove(act: () => Promise<boolean>): Promise<boolean>
}

interface Opened<Stored, Value> {
  /** The record to change. Missing where a new one is to be created, as in place of a deleted one. */
  stored: Stored | undefined
  /** The values with which the form was opened, or `null` to overwrite newer ones. */
  begun: Value | null
  version: string | null
}

interface Options<Value> {
  /** The draft's name in questions, such as "esta receta". */
  what: string
  /** True for a viewer who may not edit: nothing is stored, and leaving asks no question. */
  isReadOnly?: MaybeRefOrGetter<boolean>
  /** True while an edit is cancelled: the fields keep their content but count as unchanged. A refused draft ends it. */
  isCancelled?: Ref<boolean>
  /** The kind of refusal that makes the content obsolete, as when a form was answered elsewhere: it is not restored. */
  settledBy?: RefusalKind
  /**
   * Updates the untouched fields of `value` when the record changes from `before` to `now`. Mostly `mergeRecord`. For
   * records that others change too, and whose changed fields alone are sent. May return a new `begun`.
   */
  follow?(value: Value, before: Value, now: Value): Value | void
  /** Returns the part of the value that a person enters, if the screen chooses other parts by itself. */
  entered?(value: Value): unknown
  /** Fields with ids of photos. The question about overwriting does not quote these. */
  photos?: (keyof Value & string)[]
}

interface OfRecord<Stored> {
  /**
   * Returns the record in the page's cache, with which `initial` fills the fields, or `undefined` for a new one. If it
   * is deleted elsewhere, the person is told at once, and the editor closes unless there are changes to keep.
   */
  record(): Stored | undefined
  /** Pass `versionOf` if the record is saved as a whole. The form then asks before it overwrites newer changes. */
  version?(stored: Stored): string
}

/** Milliseconds between two writes to the device while somebody types. A page that closes writes at once. */
const pause = 300

/**
 * Keeps what somebody enters in a form on the device, until it is saved or discarded, even if the page is closed. Every
 * way of leaving the form asks about it.
 */
export function useDraft<Stored, Value extends object>(
  purpose: Purpose, initial: (stored: Stored | undefined) => Value, options: Options<Value> & OfRecord<Stored>,
): RecordDraft<Stored, Value>
export function useDraft<Value extends object>(
  purpose: Purpose, initial: () => Value, options: Options<Value>,
): Draft<Value>
export function useDraft<Stored, Value extends object>(
  purpose: Purpose, initial: (stored: Stored | undefined) => Value,
  {
    what, isReadOnly = false, isCancelled = ref(false), record, version, settledBy, follow,
    entered = (value) => value, photos,
  }: Options<Value> & Partial<OfRecord<Stored>>,
): RecordDraft<Stored, Value> {
  const key = keyOf(purpose)
  /** The key of the form for a new record of this kind. The draft moves there if its record was deleted. */
  const keyOfNew = typeof purpose === 'string' ? key : keyOf([purpose[0], undefined])
  /** The record, or its last state once it was deleted: otherwise the fields would go empty. */
  const latest = computed<Stored | undefined>((last) => record?.() ?? last)
  /** Returns the initial values, with the changes of pending calls: a correction starts from the text that was sent. */
  const initialNow = () => {
    const sent = latest.value === undefined ? [] : waitingFrom(key)
    return sent.reduce((now, { begun, value }) => withSent(now, begun, value) as Value, plain(initial(latest.value)))
  }
  const stored = nextDraft(key)
  const earlier = stored && withGained(stored, initialNow)
  let begun = (earlier?.begun as Value | undefined) ?? initialNow()
  const currentVersion = () => (latest.value === undefined ? undefined : version?.(latest.value)) ?? ''
  let openedVersion = earlier ? earlier.version ?? '' : currentVersion()
  let madeId = earlier?.madeId
  const value = reactive(structuredClone(plain((earlier?.value as Value | undefined) ?? begun))) as Value
  const isSending = ref(false)
  const isRemoving = ref(false)
  const isSettled = () => isSending.value || isRemoving.value
  const isIdle = () => toValue(isReadOnly) || isCancelled.value
  const isChanged = () => !isSettled() && !isIdle() && !isSame(entered(plain(value)), entered(begun))
  const isGone = () => !isRemoving.value && madeId === undefined && !!latest.value && !record?.() && !!userId.value

  function followTo(now: Value): void {
    begun = follow?.(value, begun, structuredClone(now)) ?? now
  }
  if (follow) {
    if (earlier) followTo(initialNow())
    // Not while sending: the record may already show the change, and loses it again if the call is refused.
    watch(initialNow, (now, before) => isSending.value || isSame(now, before) || followTo(now))
  }
  const isRestored = ref(!!earlier && isChanged())
  const refusal = ref(earlier?.refusal)

  // A call was refused after the screen had gone on, so its content comes back.
  watch(() => keptDraft(key), (returned, former) => {
    if (!returned?.refusal) return
    const given = withGained(returned, initialNow)
    const isTyped = isChanged() && !isSame(plain(value), former?.value)
    // Newer input stays. With `follow`, the refused content returns to the fields that were not touched since.
    if (isTyped && !(follow && latest.value)) return
    if (isTyped) follow?.(value, initialNow(), given.value as Value)
    else refill(value, given.value as Value)
    begun = (given.begun as Value | undefined) ?? initialNow()
    openedVersion = given.version ?? ''
    madeId = given.madeId
    if (follow) followTo(initialNow())
    isCancelled.value = false
    isRestored.value = true
    refusal.value = given.refusal
  })
  watch(isCancelled, () => {
    if (isRestored.value || !isChanged()) return
    isRestored.value = true
    refusal.value = undefined
  })

  let timer: ReturnType<typeof setTimeout> | undefined
  function store(): void {
    clearTimeout(timer)
    timer = undefined
    if (isChanged()) keepDraft(key, { value: plain(value), begun, version: openedVersion, madeId, what })
    else if (!isSettled()) dropDraft(key)
  }
  watch([value, isIdle], () => (timer ??= setTimeout(store, pause)), { deep: true })
  const storeLast = () => timer && store()
  addEventListener('pagehide', storeLast)
  onScopeDispose(() => {
    if (timer) store()
    removeEventListener('pagehide', storeLast)
  })

  function discard(): void {
    begun = initialNow()
    openedVersion = currentVersion()
    madeId = undefined
    refill(value, begun)
    isRestored.value = false
    store()
  }

  async function send<Answer>(
    act: (written: Value, opened: Opened<Stored, Value>) => Promise<Answer>,
  ): Promise<Answer> {
    const stored = record?.()
    try {
      return await sendOver({ stored, begun, version: openedVersion }, act)
    } catch (error) {
      if (kindOf(error) !== 'changedMeanwhile' || !await mayReplace(begun, value, initialNow(), photos)) throw error
      return sendOver({ stored, begun: null, version: null }, act)
    }
  }

  async function sendOver<Answer>(
    known: Opened<Stored, Value>, act: (written: Value, opened: Opened<Stored, Value>) => Promise<Answer>,
  ): Promise<Answer> {
    const written = plain(value)
    const before = initialNow()
    const origin = isGone()
      ? { draft: keyOfNew, anew: keyOfNew }
      : { draft: key, begun, version: openedVersion, madeId, anew: keyOfNew }
    const isNew = !known.stored && !madeId
    isSending.value = true
    beingSent.add(key)
    try {
      let seed = isNew ? '' : openedVersion
      const from = { ...origin, value: written, what, settledBy }
      const answer = await sentFrom(from, () => act(written, known), (taken) => {
        seed = taken
        dropDraft(key)
      })
      begun = written
      // A call writes its seed into the record as its version, and uses it as the id of a new one. An empty `madeId`
      // means that a call without a seed has created the record.
      if (isNew) madeId = seed
      openedVersion = seed
      isRestored.value = false
      return answer
    } finally {
      isSending.value = false
      beingSent.delete(key)
      const now = initialNow()
      if (follow && !isSame(now, before)) followTo(now)
      store()
    }
  }

  async function remove(act: () => Promise<boolean>): Promise<boolean> {
    isRemoving.value = true
    const isRemoved = await act()
    if (isRemoved) dropDraft(key)
    else isRemoving.value = false
    return isRemoved
  }

  const draft: RecordDraft<Stored, Value> = {
    value,
    get begun() { return begun },
    get version() { return openedVersion },
    get madeId() { return madeId || undefined },
    get isRestored() { return isRestored.value },
    get refusal() { return refusal.value },
    what,
    isChanged,
    isGone,
    discard,
    send,
    remove,
  }
  watchOver(draft, inject(unsavedHere, undefined))
  watch(() => isGone() && !isSending.value, (now) => now && endGone(draft), { flush: 'post' })
  return draft
}

const keyOf = (purpose: Purpose) =>
  draftKey(userId.value, typeof purpose === 'string' ? purpose : `${purpose[0]} ${purpose[1] ?? 'new'}`)

/**
 * Adds the changes of a waiting call to the record's values, unless they show already. Fields that the record lacks,
 * such as a chosen photo, are left out.
 */
function withSent(now: unknown, begun: unknown, sent: unknown): unknown {
  if (!isRecord(now) || !isRecord(begun) || !isRecord(sent)) return isSame(now, begun) ? sent : now
  return Object.fromEntries(
    Object.entries(now).map(([field, is]) => [field, withSent(is, begun[field], sent[field])]))
}

/** Adds the fields that the form has gained since the draft was stored: after an update the screen relies on them. */
function withGained({ begun, value, ...rest }: KeptDraft, initial: () => object): KeptDraft {
  const known = { ...begun as object, ...value as object }
  const gained = Object.fromEntries(
    Object.entries(plain(initial())).filter(([name]) => !Object.hasOwn(known, name)))
  return { ...rest, begun: begun && { ...gained, ...begun }, value: { ...gained, ...value as object } }
}

/** Copies `from` into `value` in place, since a screen may hold a reference to a part of it, such as a list. */
function refill(value: object, from: object): void {
  const fields = value as Record<string, unknown>
  for (const name of Object.keys(value)) if (!Object.hasOwn(from, name)) delete fields[name]
  for (const [name, next] of Object.entries(from)) {
    const field = fields[name]
    if (Array.isArray(field) && Array.isArray(next)) field.splice(0, field.length, ...structuredClone(next))
    else if (isRecord(field) && isRecord(next)) refill(field, next)
    else fields[name] = structuredClone(next)
  }
}
