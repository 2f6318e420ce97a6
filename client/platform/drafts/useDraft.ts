import { inject, type MaybeRefOrGetter, onScopeDispose, reactive, ref, toValue, watch } from 'vue'
import type { RefusalKind } from '@/both/platform/caller'
import { isSame } from '@/both/platform/edits'
import { isRecord } from '@/both/platform/selector'
import { userId } from '../accounts/accounts'
import { sentFrom } from '../connection/outbox'
import { plain } from '../device/plain'
import { kindOf } from '../reason'
import { draftKey, dropDraft, keepDraft, type KeptDraft, keptDraft } from './kept'
import { mayReplace } from './replacing'
import { type Unsaved, unsavedHere, watchOver } from './unsaved'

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
  /** Back to how it begins, here and on the device. */
  discard(): void
  /**
   * Sends it: `draft.send((written) => busyCall('addRecipePrivate', written))`. A call that begins at once takes over,
   * and stays on the device by itself; what is refused is back in the form, also after a restart of the page. Uploads
   * go before. Once it is sent, what stands in the fields is no change any more.
   *
   * A method that writes into a stored record takes along what the fields were `opened` with, and refuses to replace
   * what has been saved there since. Whoever wants that all the same, when asked, sends it without.
   */
  send<Answer>(act: (written: Value, opened: Opened<Value>) => Promise<Answer>): Promise<Answer>
}

/** Of the record that is being changed: as the fields were filled from it, or by its version. */
interface Opened<Value> {
  begun: Value | null
  version: string | null
}

interface Options<Value> {
  /** As the question on the way out names it: "esta receta". */
  what: string
  /** Somebody else's, who only looks at it: nothing is kept, and nothing asked. */
  isReadOnly?: MaybeRefOrGetter<boolean>
  /** Whether the record was deleted elsewhere. Saving then has to make it anew. */
  isGone?(): boolean
  /** The version of the record, where saving asks before it replaces a newer one. */
  version?: string
  /** The refusal after which the form is closed, as when it was answered elsewhere: nothing comes back to it. */
  settledBy?: RefusalKind
  /**
   * For a record that others write too, and of which only the changes are sent: what was left alone follows it. Give
   * `followUntouched`, or what else brings the fields from `before` to `now`, and may give what `begun` is then.
   */
  follow?(value: Value, before: Value, now: Value): Value | void
  /** What of the fields a person has entered, where they hold more: ticks of a list, or what the screen chooses. */
  entered?(value: Value): unknown
}

/** The rhythm of writing while somebody types. A page that ends writes at once. */
const pause = 300

/**
 * What somebody is entering. It stays on the device under its purpose (which record, which day) until it is saved or
 * discarded, whatever happens to the page, and every way out asks about it.
 */
export function useDraft<Value extends object>(
  purpose: string, initial: () => Value,
  { what, isReadOnly = false, isGone, version, settledBy, follow, entered = (value) => value }: Options<Value>,
): Draft<Value> {
  const key = draftKey(userId.value, purpose)
  const stored = keptDraft(key)
  const earlier = stored && withGained(stored, initial)
  let begun = plain((earlier?.begun as Value | undefined) ?? initial())
  let opened = (earlier ? earlier.version : version) ?? ''
  let madeId = earlier?.madeId
  const value = reactive(structuredClone(plain((earlier?.value as Value | undefined) ?? begun))) as Value
  let isSending = false
  const isChanged = () => !isSending && !toValue(isReadOnly) && !isSame(entered(plain(value)), entered(begun))

  function followTo(now: Value): void {
    begun = follow?.(value, begun, structuredClone(now)) ?? now
  }
  if (follow) {
    if (earlier) followTo(plain(initial()))
    // What is being sent may show in the record already, and be gone from there when it is refused.
    watch(() => plain(initial()), (now, before) => isSending || isSame(now, before) || followTo(now))
  }
  const isRestored = ref(!!earlier && isChanged())
  const refusal = ref(earlier?.refusal)

  // Refused after the screen has gone on with it, as it does when the answer takes its time.
  watch(() => keptDraft(key), (returned) => {
    if (!returned?.refusal || isChanged()) return
    const given = withGained(returned, initial)
    begun = given.begun as Value
    opened = given.version ?? ''
    madeId = given.madeId
    refill(value, given.value as Value)
    isRestored.value = true
    refusal.value = given.refusal
  })

  let timer: ReturnType<typeof setTimeout> | undefined
  function store(isEnding = false): void {
    clearTimeout(timer)
    timer = undefined
    if (isChanged()) keepDraft(key, { value: plain(value), begun, version: opened, madeId, what }, isEnding)
    else if (!isSending) dropDraft(key)
  }
  watch(value, () => (timer ??= setTimeout(store, pause)), { deep: true })
  const storeLast = () => timer && store(true)
  addEventListener('pagehide', storeLast)
  onScopeDispose(() => {
    if (timer) store()
    removeEventListener('pagehide', storeLast)
  })

  function discard(): void {
    begun = plain(initial())
    opened = version ?? ''
    madeId = undefined
    refill(value, begun)
    isRestored.value = false
    store()
  }

  async function send<Answer>(act: (written: Value, opened: Opened<Value>) => Promise<Answer>): Promise<Answer> {
    try {
      return await sendOver({ begun, version: opened }, act)
    } catch (error) {
      if (kindOf(error) !== 'changedMeanwhile' || !await mayReplace(begun, value, plain(initial()))) throw error
      return sendOver({ begun: null, version: null }, act)
    }
  }

  async function sendOver<Answer>(
    known: Opened<Value>, act: (written: Value, opened: Opened<Value>) => Promise<Answer>,
  ): Promise<Answer> {
    const written = plain(value)
    const before = plain(initial())
    isSending = true
    try {
      const from = { draft: key, value: written, begun, version: opened, madeId, what, settledBy }
      let seed = opened
      const answer = await sentFrom(from, () => act(written, known), (taken) => {
        seed = taken
        dropDraft(key)
      })
      begun = written
      // What the call has written carries its seed as its version, and has it for an id where it is new.
      if (!opened) madeId = seed || undefined
      opened = seed
      isRestored.value = false
      return answer
    } finally {
      isSending = false
      const now = plain(initial())
      if (follow && !isSame(now, before)) followTo(now)
      store()
    }
  }

  const draft: Draft<Value> = {
    value,
    get begun() { return begun },
    get version() { return opened },
    get madeId() { return madeId },
    get isRestored() { return isRestored.value },
    get refusal() { return refusal.value },
    what,
    isChanged,
    isGone,
    discard,
    send,
  }
  watchOver(draft, inject(unsavedHere, undefined))
  return draft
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
