import { hasRole, onLogin, onLogout } from '@/client/platform/accounts/accounts'
import { reportActivity } from '@/client/platform/accounts/activity'
import { forgetPage, keepPage } from '@/client/platform/device/worker'
import { loadAlerts } from '@/client/platform/dialogs/alerts'
import { setToastPosition } from '@/client/platform/dialogs/toasts'
import { ask, sendLeftCalls } from '@/client/platform/line/calls'
import { endLeftLogins } from '@/client/platform/line/leftLogins'
import { connection } from '@/client/platform/line/page'
import { mindMissingFiles } from '@/client/platform/missingFiles'
import { surroundings } from '@/client/platform/phone/phone'
import { router } from '@/imports/startup/client/router'
import { isRouteName, linkTo } from '@/imports/startup/client/routes'

/** What runs once when the page is there, whoever is signed in and whatever is on screen. */

/** The push service's id of this device. A browser has none. */
let currentPlayerId: string | null = null

/** Tells the server where the signed-in user can be reached. */
export function addPlayerId(playerId: string | null): void {
  ask('addPlayerId', { playerId }).catch(() => {})
}

/** The server sends along which screen a notice is about. */
function goTo(data: unknown): void {
  const notice = data as { flowrouter?: { route?: string; params?: Record<string, string> } } | null
  const { route, params } = notice?.flowrouter ?? {}
  if (route && isRouteName(route)) void router.push(linkTo(route, params))
}

onLogin(() => addPlayerId(currentPlayerId))
// While there is a line: a member's first question or refusal may come when there is none.
onLogin(() => void loadAlerts().catch(console.warn))
// After the first screen, which needs the line more.
onLogin(() => void (hasRole('client') && setTimeout(keepPage, 3000)))
onLogout(forgetPage)
setToastPosition('bottom-right')
reportActivity()
void sendLeftCalls()
endLeftLogins()
mindMissingFiles(router)

void surroundings().then((phone) => {
  // A link brings the app to the front like a resume, on the screen that it was showing.
  const wake = () => connection.reconnect()
  phone.onResume(wake)
  const registered = (playerId: string) => {
    currentPlayerId = playerId
    addPlayerId(playerId)
  }
  return phone.start({ linked: wake, registered, opened: goTo })
}).catch(console.error)
