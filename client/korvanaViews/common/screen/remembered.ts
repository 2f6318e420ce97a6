import { inject, type Ref, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { inDialog } from '@/client/platform/dialogs/dialogs'
import { declareState, temporary } from '@/client/platform/state'

const kept = declareState({ 'remembered/*': temporary<string>() })

/**
 * A `ref` of plain data that is as it was left when one comes back to the screen: a tab, a filter. It lasts until a
 * reload or a sign-out. What stands in a dialog begins anew.
 */
export function remembered<Value>(name: string, initial: Value): Ref<Value> {
  const key = `remembered/${useRoute().path} ${name}` as const
  const text = kept[key]
  const isKept = !inject(inDialog, false)

  const value = ref(isKept && text ? JSON.parse(text) : initial) as Ref<Value>
  if (isKept) watch(() => JSON.stringify(value.value), (now) => (kept[key] = now), { flush: 'sync' })
  return value
}
