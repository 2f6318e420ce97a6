import type { Router } from 'vue-router'
import { asksAboutHealth, servicesOn } from '@/both/thirdParties'
import { hasNetwork, serverAnswers } from '../connection/online'
import { tellOffline } from '../missingFiles'
import { settings } from '../settings'
import { hasThirdPartyScript } from './script'

const ownServices = servicesOn(location.pathname, settings)

export const mayLoad = (service: string): boolean => ownServices.includes(service)

/** True if the path needs a new document, which ends this one and whatever it is showing. */
export const needsNewDocument = (path: string): boolean =>
  servicesOn(path, settings).join() !== ownServices.join() || (asksAboutHealth(path) && hasThirdPartyScript())

/**
 * Returns whether a new document can be loaded. If not, it shows a message: the browser would replace the page by its
 * own error, or by nothing.
 */
export async function mayLoadAnew(): Promise<boolean> {
  if (hasNetwork.value || await serverAnswers()) return true
  tellOffline()
  return false
}

/**
 * Loads a new document for a page that allows other third-party services than the present one, or fewer. The browser
 * only allows those with which a document was opened, and a script that has been loaded cannot be removed.
 */
export function tieServicesTo(router: Router): void {
  router.beforeResolve(async (to) => {
    if (!needsNewDocument(to.path)) return true
    if (!await mayLoadAnew()) return false
    // Without the origin, a path such as "/\host/landing" would lead to another site.
    const { href } = new URL(location.origin + to.fullPath)
    // Back has changed the address already, and `assign` with the present address would only scroll.
    if (href === location.href) location.reload()
    else location.assign(href)
    // This navigation never ends. If the browser has kept this document and Back shows it again, it is reloaded.
    addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
    return new Promise<never>(() => {})
  })
}
