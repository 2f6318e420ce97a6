import { hasNetwork, online } from '../line/online'

/** The service worker that opens a client's app without a line (`public/worker.js`). */

const workers = import.meta.env.PROD ? navigator.serviceWorker : undefined

export function keepPage(): void {
  // The browser itself looks for a newer worker; without a line, asking for one is told as a fault.
  if (!workers || workers.controller || !online.value || !hasNetwork.value) return
  void workers.register('/worker.js').then(async () => (await workers.ready).active?.postMessage('keep'), console.warn)
}

export function forgetPage(): void {
  void workers?.getRegistration().then((registration) => registration?.active?.postMessage('forget'))
}
