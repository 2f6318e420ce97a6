import { onceAgreed } from './consent'

let isAsked = false

/** Whether this document has a service in it, which stays for as long as the document does. */
export const hasThirdPartyScript = () => isAsked

/**
 * Loads the script of a third party, for whoever agrees. It waits until the page is usable, and the page never waits
 * for it.
 */
export function loadThirdPartyScript(address: string): void {
  isAsked = true
  const load = () => {
    const script = document.createElement('script')
    script.async = true
    script.src = address
    document.head.append(script)
  }
  // Not every browser tells when it is idle.
  onceAgreed(() => void ('requestIdleCallback' in window ? requestIdleCallback(load) : setTimeout(load, 1000)))
}
