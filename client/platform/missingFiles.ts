import { type Router, START_LOCATION } from 'vue-router'
import { serverAnswers } from './connection/online'
import { toast } from './dialogs/toasts'

/**
 * Handles a failure to load the files of a screen, which are fetched when it is first shown. Offline it shows a
 * message. If the server has got a new version since the page was opened, it loads the page again.
 */
export function handleMissingFiles(router: Router): void {
  const failures = new WeakSet<Error>()
  addEventListener('vite:preloadError', ({ payload }) => failures.add(payload))

  router.onError(async (error, to, from) => {
    if (!failures.has(error) || from === START_LOCATION) return console.error(error)
    // The browser may not have noticed yet that the connection is lost, and would then replace the page by an error.
    const answers = await serverAnswers()
    if (router.currentRoute.value !== from) return
    if (answers) location.assign(location.origin + to.fullPath)
    else tellOffline()
  })
}

export const tellOffline = (): void =>
  toast('Sin conexión. Podrás abrir esta pantalla en cuanto vuelva.', { kind: 'warning' })
