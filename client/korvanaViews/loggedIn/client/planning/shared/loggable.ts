import { type Ref, ref, watchEffect } from 'vue'
import { type EventRow, isWhole } from '@/both/planning/rows'
import { isCutOff } from '@/client/platform/connection/online'

/**
 * Returns whether the result of a task can be entered. A pending task needs no connection. A completed one waits until
 * its result has loaded, which an empty form would overwrite. Without a connection, the device's copy is used. Once the
 * form is shown, it stays.
 */
export function useLoggable(event: () => EventRow | undefined, isCurrent: Readonly<Ref<boolean>>): Ref<boolean> {
  const canLog = ref(false)
  watchEffect(() => {
    const task = event()
    if (isCurrent.value || task?.completed === false || (isCutOff.value && isWhole(task))) canLog.value = true
  })
  return canLog
}
