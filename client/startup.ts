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
import { handleMissingFiles } from '@/client/platform/missingFiles'
import { surroundings } from '@/client/platform/phone/phone'
import { followTimeZone, timeZone } from '@/client/platform/timeZone'
import { router } from '@/imports/startup/client/router'
import { isRouteName, linkTo } from '@/imports/startup/client/routes'

/** Work that is done once after the page has loaded, for every user and on every screen. */

/** This device's id at the push service. Browsers have none. */
let currentPlayerId: string | null = null

/** Tells the server on which device it can notify the signed-in user. */
export function addPlayerId(playerId: string | null): void {
  ask('addPlayerId', { playerId }).catch(() => {})
}

/** Opens the screen that a push notice is about. The server sends its route with the notice. */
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

/** Stores what the app needs offline: at each opening, and when it is seen again more than an hour later. */
function keepOnDevice(): void {
  if (!userId.value || !online.value || document.hidden || Date.now() < deviceKeptAt + hour) return
  deviceKeptAt = Date.now()
  // The page comes first: the worker stores pictures only beside one.
  keepPage()
    .then(() => (hasRole('client') ? import('./prefetch').then(({ prefetch }) => prefetch()) : undefined))
    .catch(console.warn)
}
/** Runs the work 3 seconds later, because the first screen needs the connection and the processor more. */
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
// Somebody else has signed in where a client was signed in.
onLogin((former) => {
  if (former || !hasRole('client')) forgetDevice()
})
// A client's login may also have ended while the page was closed.
void rolesReady.then(() => userId.value || forgetDevice())
setToastPosition('bottom-right')
afterFirstScreen(reportActivity)
followTimeZone()
watch(timeZone, reportActivity)
void sendLeftCalls()
endLeftLogins()
handleMissingFiles(router)

void surroundings().then((phone) => {
  // A link only brings the app to the front, like a resume. The app stays on its screen.
  const wake = () => connection.reconnect()
  phone.onResume(wake)
  const registered = (playerId: string) => {
    currentPlayerId = playerId
    addPlayerId(playerId)
  }
  return phone.start({ linked: wake, registered, opened: goTo })
}).catch(console.error)
