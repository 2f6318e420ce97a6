import { computed, inject, type MaybeRefOrGetter, onScopeDispose, reactive, type Ref, ref, toValue, watch } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'
import { userId } from '../accounts/accounts'
import { sentFrom, waitingFrom } from '../connection/outbox'
import { plain } from '../device/plain'
import { kindOf } from '../reason'
import { draftKey, dropDraft, goingOut, keepDraft, type KeptDraft, keptDraft, nextDraft } from './kept'
import { mayReplace } from './replacing'
import { endGone, type Unsaved, unsavedHere, watchOver } from './unsaved'

/** Which form it is. That of a record says of which kind and with which id, and without an id it is for a new one. */
export type Purpose = string | readonly [kind: string, id: string | undefined]

export interface Draft<Value extends object> extends Unsaved {
  /** What the fields are bound to: plain data, and files. */
  readonly value: Value
  /** What they were filled with. */
  readonly begun: Value
  /** Of the record that they were filled from: also of a draft that comes back when there is a newer one. */
  readonly version: string
  /** The id of the new record that sending it has made. Sent once more, it changes that one. */
  readonly madeId: string | undefined
  /** It has come back from an earlier visit. `AppForm` says so, and offers to begin anew. */
  readonly isRestored: boolean
  /** Why it was not saved, when it had been sent and its page was gone before the answer. */
  readonly refusal: string | undefined
  /** Its record was deleted elsewhere: saving makes it anew. */
  isGone(): boolean
  /** Back to how it begins, here and on the device. */
  discard(): void
  /**
   * Sends it: `draft.send((written) => busyCall('addRecipePrivate', written))`. A call that begins at once takes over,
   * and stays on the device by itself; what is refused is back in the form, also after a restart of the page. Uploads
   * go before. Once it is sent, what stands in the fields is no change any more.
   */
  send<Answer>(act: (written: Value) => Promise<Answer>): Promise<Answer>
}

/** Changes a stored record, or writes a new one. */
export interface RecordDraft<Stored, Value extends object> extends Draft<Value> {
  /**
   * A method that writes into a stored record takes along what the fields were `opened` with, and refuses to replace
   * what has been saved there since. Whoever wants that all the same, when asked, sends it without.
   */
  send<Answer>(act: (written: Value, opened: Opened<Stored, Value>) => Promise<Answer>): Promise<Answer>
  /** Whatever deletes the record from its own editor: what was changed of it goes too. Tells whether it did. */
  remove(act: () => Promise<boolean>): Promise<boolean>
}

interface Opened<Stored, Value> {
  /** The record that is to be changed. There is none where a new one is to be made, as for one that is gone. */
  stored: Stored | undefined
  /** What the fields were filled with. */
  begun: Value | null
  version: string | null
}

interface Options<Value> {
  /** As the question on the way out names it: "esta receta". */
  what: string
  /** Somebody else's, who only looks at it: nothing is kept, and nothing asked. */
  isReadOnly?: MaybeRefOrGetter<boolean>
  /** Still in its fields, but no change until somebody goes on with it. What comes back as refused ends that. */
  isCancelled?: Ref<boolean>
  /** The refusal after which the form is closed, as when it was answered elsewhere: nothing comes back to it. */
  settledBy?: RefusalKind
  /**
   * For a record that others write too, and of which only the changes are sent: what was left alone follows it. Give
   * `followUntouched`, or what else brings the fields from `before` to `now`, and may give what `begun` is then.
   */
  follow?(value: Value, before: Value, now: Value): Value | void
  /** What of the fields a person has entered, where they hold more: ticks of a list, or what the screen chooses. */
  entered?(value: Value): unknown
  /** The fields that hold photos, by ids that no question may read out. */
  photos?: (keyof Value & string)[]
}

interface OfRecord<Stored> {
  /**
   * The record as the page has it, from which `initial` fills the fields; none for a new one. When it is deleted
   * elsewhere, whoever has it open reads so at once, and his editor closes unless he wants to go on.
   */
  record(): Stored | undefined
  /** `versionOf`, where the record is saved whole: it follows nothing, and asks before it replaces a newer one. */
  version?(stored: Stored): string
}

/** Writing is throttled while somebody types. A page that ends writes at once. */
const pause = 300

/**
 * What somebody is entering. It stays on the device under its purpose (which record, which day) until it is saved or
 * discarded, whatever happens to the page, and every way out asks about it.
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
  /** That of a new record of this kind: it takes over what cannot be saved in one that is gone. */
  const keyOfNew = typeof purpose === 'string' ? key : keyOf([purpose[0], undefined])
  /** Once it is gone, it is as it was last, or the fields would empty themselves. */
  const latest = computed<Stored | undefined>((last) => record?.() ?? last)
  /** As the record will be: who corrects what has yet to go out begins with that, not with the text before. */
  const filled = () => {
    const sent = latest.value === undefined ? [] : waitingFrom(key)
    return sent.reduce((now, { begun, value }) => withSent(now, begun, value) as Value, plain(initial(latest.value)))
  }
  const stored = nextDraft(key)
  const earlier = stored && withGained(stored, filled)
  let begun = (earlier?.begun as Value | undefined) ?? filled()
  const present = () => (latest.value === undefined ? undefined : version?.(latest.value)) ?? ''
  let opened = earlier ? earlier.version ?? '' : present()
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
    if (earlier) followTo(filled())
    // What is being sent may show in the record already, and be gone from there when it is refused.
    watch(filled, (now, before) => isSending.value || isSame(now, before) || followTo(now))
  }
  const isRestored = ref(!!earlier && isChanged())
  const refusal = ref(earlier?.refusal)

  // Refused after the screen has gone on with it, as it does when the answer takes its time.
  watch(() => keptDraft(key), (returned, former) => {
    if (!returned?.refusal) return
    const given = withGained(returned, filled)
    const isTyped = isChanged() && !isSame(plain(value), former?.value)
    // Fields that were left alone have just followed the record back to what it holds.
    if (isTyped && !(follow && latest.value)) return
    if (isTyped) follow?.(value, filled(), given.value as Value)
    else refill(value, given.value as Value)
    begun = (given.begun as Value | undefined) ?? filled()
    opened = given.version ?? ''
    madeId = given.madeId
    if (follow) followTo(filled())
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
    if (isChanged()) keepDraft(key, { value: plain(value), begun, version: opened, madeId, what })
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
    begun = filled()
    opened = present()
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
      return await sendOver({ stored, begun, version: opened }, act)
    } catch (error) {
      if (kindOf(error) !== 'changedMeanwhile' || !await mayReplace(begun, value, filled(), photos)) throw error
      return sendOver({ stored, begun: null, version: null }, act)
    }
  }

  async function sendOver<Answer>(
    known: Opened<Stored, Value>, act: (written: Value, opened: Opened<Stored, Value>) => Promise<Answer>,
  ): Promise<Answer> {
    const written = plain(value)
    const before = filled()
    const origin = isGone()
      ? { draft: keyOfNew, anew: keyOfNew }
      : { draft: key, begun, version: opened, madeId, anew: keyOfNew }
    const isNew = !known.stored && !madeId
    isSending.value = true
    goingOut.add(key)
    try {
      let seed = isNew ? '' : opened
      const from = { ...origin, value: written, what, settledBy }
      const answer = await sentFrom(from, () => act(written, known), (taken) => {
        seed = taken
        dropDraft(key)
      })
      begun = written
      // What the call has written carries its seed as its version, and has it for an id where it is new. A call without
      // a seed has made it too.
      if (isNew) madeId = seed
      opened = seed
      isRestored.value = false
      return answer
    } finally {
      isSending.value = false
      goingOut.delete(key)
      const now = filled()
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
    get version() { return opened },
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

/** What a call changes, where the record does not show it already. What no record holds, such as a choice, is over. */
function withSent(now: unknown, begun: unknown, sent: unknown): unknown {
  if (!isRecord(now) || !isRecord(begun) || !isRecord(sent)) return isSame(now, begun) ? sent : now
  return Object.fromEntries(
    Object.entries(now).map(([field, is]) => [field, withSent(is, begun[field], sent[field])]))
}

/** With the fields that its form has gained since it was kept: after an update the screen counts on them. */
function withGained({ begun, value, ...rest }: KeptDraft, initial: () => object): KeptDraft {
  const known = { ...begun as object, ...value as object }
  const gained = Object.fromEntries(
    Object.entries(plain(initial())).filter(([name]) => !Object.hasOwn(known, name)))
  return { ...rest, begun: begun && { ...gained, ...begun }, value: { ...gained, ...value as object } }
}

/** In place: a screen may hold a part of the value, such as one of its lists. */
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
