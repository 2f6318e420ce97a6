import type { Router } from 'vue-router'
import { servicesOn } from '@/both/outside'
import { settings } from '../settings'

/**
 * The browser holds a document to the services that it was opened with. A way to a page with others, or without them,
 * loads it anew: what it needs is then allowed, and what it must not have is gone.
 */
export function tieServicesTo(router: Router): void {
  const servicesOf = (path: string) => servicesOn(path, settings).join()
  const ownServices = servicesOf(location.pathname)

  router.beforeResolve((to) => {
    if (servicesOf(to.path) === ownServices) return true
    location.assign(to.fullPath)
    // Nothing goes on here in the meantime.
    return new Promise<never>(() => {})
  })
}
