import { inject, onScopeDispose, reactive, ref, toRaw, watch } from 'vue'
import { isSame } from '@/both/edits'
import { isRecord } from '@/both/selector'
import { userId } from '../accounts/accounts'
import { keepDraft, keptDraft } from './kept'
import { unsavedHere, watchOver } from './unsaved'

export interface Draft<Value extends object> {
  /** What the fields are bound to: plain data, and files. */
  readonly value: Value
  /** It has come back from an earlier visit. `AppForm` says so, and offers to begin anew. */
  readonly isRestored: boolean
  isChanged(): boolean
  /** Back to how it began, here and on the device. */
  discard(): void
  /**
   * Sends it. From the press on it lies in the call, which the device keeps by itself. What is refused is back in the
   * form, also after a restart of the page.
   */
  send<Answer>(act: (value: Value) => Promise<Answer>): Promise<Answer>
}

interface Options {
  /** As the question on the way out names it: "esta receta". */
  what: string
}

/**
 * What somebody is entering. It stays on the device under its purpose (which record, which day) until it is saved or
 * discarded, whatever happens to the page, and every way out asks about it.
 */
export function useDraft<Value extends object>(purpose: string, initial: () => Value, { what }: Options): Draft<Value> {
  const key = `${userId.value} ${purpose}`
  const begun = initial()
  const earlier = keptDraft(key)
  const value = reactive(structuredClone(plain((earlier?.value as Value | undefined) ?? begun))) as Value
  const isChanged = () => !isSame(plain(value), begun)

  const isRestored = ref(!!earlier)
  let isOver = false
  const store = () => keepDraft(key, !isOver && isChanged() ? plain(value) : undefined)
  const stop = watch(value, () => !isOver && store(), { deep: true })
  onScopeDispose(stop)

  function discard(): void {
    Object.assign(value, structuredClone(begun))
    isRestored.value = false
    store()
  }
  watchOver({ what, isChanged: () => !isOver && isChanged(), discard }, inject(unsavedHere, undefined))

  async function send<Answer>(act: (sent: Value) => Promise<Answer>): Promise<Answer> {
    const sent = plain(value)
    isOver = true
    try {
      const answer = await act(sent)
      keepDraft(key, undefined)
      return answer
    } catch (error) {
      isOver = false
      store()
      throw error
    }
  }

  return { value, get isRestored() { return isRestored.value }, isChanged, discard, send }
}

/** Neither the device nor a call can copy what Vue has wrapped; files stay the files that they are. */
export function plain<Value>(value: Value): Value {
  const raw = toRaw(value)
  if (Array.isArray(raw)) return raw.map(plain) as Value
  if (!isRecord(raw) || Object.getPrototypeOf(raw) !== Object.prototype) return raw
  return Object.fromEntries(Object.entries(raw).map(([name, field]) => [name, plain(field)])) as Value
}
