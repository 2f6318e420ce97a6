import { type Ref, ref, watchEffect } from 'vue'
import { type EventRow, isWhole } from '@/both/planning/rows'
import { isCutOff } from '@/client/platform/connection/online'

/**
 * Whether the result of a task can be entered. A pending task needs no connection. A completed one waits for its
 * result, which an empty form would replace; without a connection, what the device has of it must do. A form that
 * stands is not taken away.
 */
export function useLoggable(event: () => EventRow | undefined, isCurrent: Readonly<Ref<boolean>>): Ref<boolean> {
  const canLog = ref(false)
  watchEffect(() => {
    const task = event()
    if (isCurrent.value || task?.completed === false || (isCutOff.value && isWhole(task))) canLog.value = true
  })
  return canLog
}
