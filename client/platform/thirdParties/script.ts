import { onceAgreed } from './consent'

let isRequested = false

/** True once a third-party script was requested: it stays in the document, or may still load after consent. */
export const hasThirdPartyScript = () => isRequested

/** Loads a third-party script if the visitor agrees, once the page is usable. The page never waits for it. */
export function loadThirdPartyScript(address: string): void {
  isRequested = true
  const load = () => {
    const script = document.createElement('script')
    script.async = true
    script.src = address
    document.head.append(script)
  }
  const timeout = 1000
  // Without the timeout, a busy device may take a minute to be idle.
  onceAgreed(() => void ('requestIdleCallback' in window
    ? requestIdleCallback(load, { timeout })
    : setTimeout(load, timeout)))
}
