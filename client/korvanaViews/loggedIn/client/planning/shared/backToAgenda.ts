import { getCurrentScope } from 'vue'
import { backTo } from '@/client/korvanaViews/common/screen/back'

/**
 * Returns a function that opens the agenda after a task, so that no step back returns to the task. An answer can take
 * long on a bad connection: if the client has left the screen by then, the function does nothing.
 */
export function useBackToAgenda(): () => Promise<void> {
  const screen = getCurrentScope()
  return async () => {
    if (screen?.active) await backTo({ name: 'dashboardClient' })
  }
}
