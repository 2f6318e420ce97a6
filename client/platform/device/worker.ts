import { hasRole } from '../accounts/accounts'
import { online } from '../connection/online'
import { isBusy } from '../dialogs/busy'
import { until } from '../until'
import { serviceWorkers } from './storage'

/** The service worker that opens a client's app offline, and tells others that they are (`public/worker.js`). */

const workers = import.meta.env.PROD ? serviceWorkers() : undefined

async function tell(message: 'keep' | { pictures: string[] }): Promise<void> {
  if (!workers) return
  // Offline, asking for a worker is told as a fault.
  await until(() => online.value)
  const { installing, waiting, active } = await workers.getRegistration() ?? await workers.register('/worker.js')
  // A new one is between the two for a moment.
  const worker = installing ?? waiting ?? active
  // She may have signed out meanwhile, and a trainer's device keeps nothing of his clients.
  if (hasRole('client')) worker?.postMessage(message)
}

/** Has the worker fetch the newest version of the page, unless it has that. */
export const keepPage = (): Promise<void> => tell('keep').catch(console.warn)

export const keepPictures = (pictures: string[]): void => void tell({ pictures }).catch(console.warn)

export function forgetPage(): void {
  workers?.getRegistration().then((registration) => registration?.active?.postMessage('forget')).catch(console.warn)
}

/** A newer version than this page's is on the device. */
let isOutdated = false
workers?.addEventListener('message', () => {
  isOutdated = true
  reloadUnseen()
})
document.addEventListener('visibilitychange', reloadUnseen)

/** A phone keeps a page for weeks. While nobody sees it and nothing can be lost with it, it makes way for the newer. */
function reloadUnseen(): void {
  if (isOutdated && document.hidden && !isInUse()) location.reload()
}

/** A field may hold something typed, and whoever else has something to lose objects to the page's end. */
function isInUse(): boolean {
  if (isBusy.value || document.querySelector('input, textarea, .modal.show')) return true
  return !dispatchEvent(new Event('beforeunload', { cancelable: true }))
}
