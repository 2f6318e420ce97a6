import { router } from '@/imports/startup/client/router'
import { onLogin } from './platform/accounts'
import { reportActivity } from './platform/activity'
import { call } from './platform/calls'
import { connection } from './platform/page'
import { surroundings } from './platform/phone'
import { setToastPosition } from './platform/toasts'

/** What runs once when the page is there, whoever is signed in and whatever is on screen. */

/** The push service's id of this device. A browser has none. */
let currentPlayerId: string | null = null

/** Tells the server where the signed-in user can be reached. */
export function addPlayerId(playerId: string | null): void {
  call('addPlayerId', { playerId }).catch(() => {})
}

/** The server sends along which screen a notice is about. */
function goTo(data: unknown): void {
  const { route, params } = (data as { flowrouter?: { route?: string; params?: Record<string, string> } } | null)?.flowrouter ?? {}
  if (route && router.hasRoute(route)) void router.push({ name: route, params })
}

onLogin(() => addPlayerId(currentPlayerId))
setToastPosition('bottom-right')
reportActivity()

void surroundings().then((phone) => {
  phone.onResume(() => connection.reconnect())
  const registered = (playerId: string) => {
    currentPlayerId = playerId
    addPlayerId(playerId)
  }
  return phone.startPush({ registered, opened: goTo })
}).catch(console.error)
