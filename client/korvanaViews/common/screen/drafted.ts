import { inject, onScopeDispose, type Ref, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { userId } from '@/client/platform/accounts/accounts'
import { inDialog } from '@/client/platform/dialogs/dialogs'
import { declareState, inThisTab } from '@/client/platform/state'

const kept = declareState({ 'draft/*': inThisTab<string>() })

/**
 * A `ref` of plain data that somebody is entering. Phones end a page while their camera is open, or after some time in
 * the background: it is there again once the page is loaded anew. Whoever leaves the screen leaves it behind.
 */
export function drafted<Value>(name: string, initial: Value): Ref<Value> {
  const value = ref(initial) as Ref<Value>
  if (inject(inDialog, false)) return value

  // By its writer too: another may have signed in meanwhile, in another tab.
  const key = `draft/${userId.value}${useRoute().path} ${name}` as const
  const text = kept[key]
  if (text) value.value = JSON.parse(text)
  watch(value, (now) => (kept[key] = JSON.stringify(now)), { deep: true })
  onScopeDispose(() => (kept[key] = undefined))
  return value
}
