import { inject, type Ref, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { inDialog } from '@/client/platform/dialogs/dialogs'
import { declareState, temporary } from '@/client/platform/state'

const kept = declareState({ 'remembered/*': temporary<string>() })

/**
 * Returns a `ref` of plain data, such as a tab or a filter, that keeps its value when somebody leaves the screen and
 * comes back. A reload or a sign-out resets it. In a dialog it always begins with `initial`.
 */
export function remembered<Value>(name: string, initial: Value): Ref<Value> {
  const key = `remembered/${useRoute().path} ${name}` as const
  const text = kept[key]
  const isKept = !inject(inDialog, false)

  const value = ref(isKept && text ? JSON.parse(text) : initial) as Ref<Value>
  if (isKept) watch(() => JSON.stringify(value.value), (now) => (kept[key] = now), { flush: 'sync' })
  return value
}
