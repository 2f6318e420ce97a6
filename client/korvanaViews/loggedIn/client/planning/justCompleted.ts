import { type Ref, ref, watchEffect } from 'vue'
import { shownAlert } from '@/client/platform/dialogs/alerts'

/** Ids of the entries that this page has shown as still to be done. */
const awaited = new Set<string>()

/** Returns true once an entry has been completed since it was last shown, and no success message covers it. */
export function useJustCompleted(id: () => string, isDone: Readonly<Ref<boolean>>): Readonly<Ref<boolean>> {
  const isJustCompleted = ref(false)
  watchEffect(() => {
    if (!isDone.value) awaited.add(id())
    else if (!shownAlert.value && awaited.delete(id())) isJustCompleted.value = true
  })
  return isJustCompleted
}
