import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import { userId } from '@/client/platform/accounts/accounts'

/**
 * Keeps a screen's unsaved work from being lost by a slip: a link or Back waits for `mayDiscard`, and the browser asks
 * before a reload. Who has signed out is not held.
 */
export function useLeaveGuard(isUnsaved: () => boolean, mayDiscard: () => Promise<boolean>): void {
  const holds = () => !!userId.value && isUnsaved()
  const stop = useRouter().beforeEach((to, from) => to.path === from.path || !holds() || mayDiscard())
  const warn = (event: Event) => holds() && event.preventDefault()
  addEventListener('beforeunload', warn)
  onScopeDispose(() => {
    stop()
    removeEventListener('beforeunload', warn)
  })
}
