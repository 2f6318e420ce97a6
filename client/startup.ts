import { watch } from 'vue'
import { hasRole, onLogin, onLogout, rolesReady, userId } from '@/client/platform/accounts/accounts'
import { reportActivity } from '@/client/platform/accounts/activity'
import { ask, sendLeftCalls } from '@/client/platform/connection/calls'
import { endLeftLogins } from '@/client/platform/connection/leftLogins'
import { online } from '@/client/platform/connection/online'
import { setMutations } from '@/client/platform/connection/optimistic'
import { connection } from '@/client/platform/connection/page'
import { forgetPage, keepPage } from '@/client/platform/device/worker'
import { setToastPosition } from '@/client/platform/dialogs/toasts'
import { mindMissingFiles } from '@/client/platform/missingFiles'
import { surroundings } from '@/client/platform/phone/phone'
import { followTimeZone, timeZone } from '@/client/platform/timeZone'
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
onLogin(() => void import('@/client/platform/connection/mutations')
  .then(({ mutations }) => setMutations(mutations))
  .catch(console.warn))

const hour = 3_600_000
let deviceKeptAt = 0

/** A client's app opens offline. What that takes is fetched at each opening, and when it is seen again later. */
function keepOnDevice(): void {
  if (!userId.value || !online.value || document.hidden || Date.now() < deviceKeptAt + hour) return
  deviceKeptAt = Date.now()
  // The worker keeps pictures only beside a page.
  keepPage()
    .then(() => (hasRole('client') ? import('./ahead').then(({ fetchAhead }) => fetchAhead()) : undefined))
    .catch(console.warn)
}
/** The first screen needs the connection and the processor more. */
const afterFirstScreen = (work: () => void) => void setTimeout(work, 3000)
const keepSoon = () => afterFirstScreen(keepOnDevice)
onLogin(keepSoon)
watch(online, keepSoon)
document.addEventListener('visibilitychange', keepSoon)

function forgetDevice(): void {
  deviceKeptAt = 0
  forgetPage()
}
onLogout(forgetDevice)
// Who has signed in where a client still was.
onLogin((former) => {
  if (former || !hasRole('client')) forgetDevice()
})
// Or her login has ended while the page was closed.
void rolesReady.then(() => userId.value || forgetDevice())
setToastPosition('bottom-right')
afterFirstScreen(reportActivity)
followTimeZone()
watch(timeZone, reportActivity)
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
