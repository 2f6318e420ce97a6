import { inject, onScopeDispose, type Ref, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { userId } from '@/client/platform/accounts/accounts'
import { inDialog } from '@/client/platform/dialogs/dialogs'
import { declareState, inAllTabs } from '@/client/platform/state'

const kept = declareState({ 'draft/*': inAllTabs<{ value: unknown; at: number }>('account') })

/** Nobody wants last week's measurements among today's. */
const keptFor = 24 * 3_600_000

/**
 * A `ref` of plain data that somebody is entering. Phones end a page, or the whole app, while their camera is open or
 * after some time in the background: it is there again on the next visit. Whoever leaves the screen leaves it behind.
 */
export function drafted<Value>(name: string, initial: Value): Ref<Value> {
  const value = ref(initial) as Ref<Value>
  if (inject(inDialog, false)) return value

  // By its writer too: another may have signed in meanwhile, in another tab.
  const key = `draft/${userId.value}${useRoute().path} ${name}` as const
  const draft = kept[key]
  if (draft && Date.now() - draft.at < keptFor) value.value = draft.value as Value
  watch(value, (now) => (kept[key] = { value: now, at: Date.now() }), { deep: true })
  onScopeDispose(() => (kept[key] = undefined))
  return value
}
