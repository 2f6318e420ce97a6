import { type Router, START_LOCATION } from 'vue-router'
import { serverAnswers } from './connection/online'
import { toast } from './dialogs/toasts'

/**
 * A screen's files are fetched when it is first shown. That fails offline, and on a page that was opened before
 * the server got a new version. The first is told; the second is cured by loading the page anew.
 */
export function mindMissingFiles(router: Router): void {
  const failures = new WeakSet<Error>()
  addEventListener('vite:preloadError', ({ payload }) => failures.add(payload))

  router.onError(async (error, to, from) => {
    if (!failures.has(error) || from === START_LOCATION) return console.error(error)
    // The connection may be dead without anybody knowing yet, and a page that is given up then does not come back.
    const answers = await serverAnswers()
    if (router.currentRoute.value !== from) return
    if (answers) location.assign(location.origin + to.fullPath)
    else tellOffline()
  })
}

export const tellOffline = (): void =>
  toast('Sin conexión. Podrás abrir esta pantalla en cuanto vuelva.', { kind: 'warning' })
