import type { Router } from 'vue-router'
import { asksAboutHealth, servicesOn } from '@/both/thirdParties'
import { hasNetwork, serverAnswers } from '../connection/online'
import { tellOffline } from '../missingFiles'
import { settings } from '../settings'
import { hasThirdPartyScript } from './script'

const ownServices = servicesOn(location.pathname, settings)

export const mayLoad = (service: string): boolean => ownServices.includes(service)

/** Whether the way there ends this document, and with it whatever it is showing. */
export const loadsAnew = (path: string): boolean =>
  servicesOn(path, settings).join() !== ownServices.join() || (asksAboutHealth(path) && hasThirdPartyScript())

/** Offline the browser would show its own error, or nothing: the page stays instead, and says why. */
export async function mayLoadAnew(): Promise<boolean> {
  if (hasNetwork.value || await serverAnswers()) return true
  tellOffline()
  return false
}

/**
 * The browser holds a document to the services that it was opened with. A way to a page with others, or without them,
 * loads it anew: what it needs is then allowed, and what it must not have is gone.
 */
export function tieServicesTo(router: Router): void {
  router.beforeResolve(async (to) => {
    if (!loadsAnew(to.path)) return true
    if (!await mayLoadAnew()) return false
    // By itself a path such as "/\host/landing" would name another site.
    const { href } = new URL(location.origin + to.fullPath)
    // Back has changed the address already, and to go where one is would only scroll.
    if (href === location.href) location.reload()
    else location.assign(href)
    // Nothing goes on here any more, also when the browser has kept this document and Back shows it again.
    addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
    return new Promise<never>(() => {})
  })
}
