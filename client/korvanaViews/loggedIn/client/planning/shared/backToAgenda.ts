import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'

/**
 * The way from a finished task to the agenda; Back does not return to the task. An answer can take long on a bad
 * connection: whoever has gone elsewhere by then stays there.
 */
export function useBackToAgenda(): () => Promise<void> {
  const router = useRouter()
  const screen = getCurrentScope()
  return async () => {
    if (screen?.active) await router.replace({ name: 'dashboardClient' })
  }
}
