import { hasRole } from '../accounts/accounts'
import { online } from '../connection/online'
import { isBusy } from '../dialogs/busy'
import { until } from '../until'
import { serviceWorkers } from './storage'

/** Controls the service worker (`public/worker.js`), which opens a client's app offline, and shows others a message. */

const workers = import.meta.env.PROD ? serviceWorkers() : undefined

async function tell(message: 'keep' | { pictures: string[] }): Promise<void> {
  if (!workers) return
  // Offline, the browser would report an error for the registration.
  await until(() => online.value)
  const { installing, waiting, active } = await workers.getRegistration() ?? await workers.register('/worker.js')
  // A new worker is `waiting` for a moment, between the two other states.
  const worker = installing ?? waiting ?? active
  // The client may have signed out meanwhile, and a trainer's device must not store anything about clients.
  if (hasRole('client')) worker?.postMessage(message)
}

/** Makes the worker fetch the newest version of the page, unless it has it already. */
export const keepPage = (): Promise<void> => tell('keep').catch(console.warn)

export const keepPictures = (pictures: string[]): void => void tell({ pictures }).catch(console.warn)

export function forgetPage(): void {
  workers?.getRegistration().then((registration) => registration?.active?.postMessage('forget')).catch(console.warn)
}

/** True once the device has a newer version of the page than this one. */
let isOutdated = false
workers?.addEventListener('message', () => {
  isOutdated = true
  reloadUnseen()
})
document.addEventListener('visibilitychange', reloadUnseen)

/** Reloads an outdated page while nobody sees it and nothing can be lost. A phone keeps a page open for weeks. */
function reloadUnseen(): void {
  if (isOutdated && document.hidden && !isInUse()) location.reload()
}

/** True if a reload could lose something: a field may hold typed text, and other code objects to `beforeunload`. */
function isInUse(): boolean {
  if (isBusy.value || document.querySelector('input, textarea, .modal.show')) return true
  return !dispatchEvent(new Event('beforeunload', { cancelable: true }))
}
