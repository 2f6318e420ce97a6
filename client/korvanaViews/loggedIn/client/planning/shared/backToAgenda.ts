import { getCurrentScope } from 'vue'
import { backTo } from '@/client/korvanaViews/common/screen/back'

/**
 * The way from a finished task to the agenda; Back does not return to the task. An answer can take long on a bad
 * connection: whoever has gone elsewhere by then stays there.
 */
export function useBackToAgenda(): () => Promise<void> {
  const screen = getCurrentScope()
  return async () => {
    if (screen?.active) await backTo({ name: 'dashboardClient' })
  }
}
