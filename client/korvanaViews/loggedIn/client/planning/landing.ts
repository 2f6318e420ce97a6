import { type Ref, ref, watchEffect } from 'vue'
import { shownAlert } from '@/client/platform/dialogs/alerts'

/** The entries that this page has shown as still to be done. */
const awaited = new Set<string>()

/** Tells that an entry has been completed since it was last shown, as soon as no congratulation covers it any more. */
export function useLanding(id: () => string, isDone: Readonly<Ref<boolean>>): Readonly<Ref<boolean>> {
  const lands = ref(false)
  watchEffect(() => {
    if (!isDone.value) awaited.add(id())
    else if (!shownAlert.value && awaited.delete(id())) lands.value = true
  })
  return lands
}
