import { compression } from '@/both/platform/chunks'
import { withStorage } from '../device/storage'
import { Cache } from './cache'
import { forgetLasting, isLasting, keepLasting } from './lastingLogin'
import { hasNetwork, online } from './online'
import { type Login, ServerConnection } from './serverConnection'

/** The cache, the connection and the login of this page. */

const loginKey = 'korvana-login'

const storedLogin = (): Login | undefined =>
  withStorage((storage) => JSON.parse(storage.getItem(loginKey) ?? 'null') as Login | null) ?? undefined

let login = storedLogin()

export const currentLogin = () => login

export function keepLogin(next: Login | undefined): void {
  // Another tab may have stored a newer login.
  const stored = storedLogin()
  const isOwn = !stored || stored.token === login?.token
  login = next
  // If the browser refuses to store it, the login lasts in cookies.
  withStorage((storage) => {
    if (next) storage.setItem(loginKey, JSON.stringify(next))
    else if (isOwn) storage.removeItem(loginKey)
  })
  if (next) makeLast(next)
  else if (isOwn) forgetLasting()
}

const makeLast = (kept: Login) => void keepLasting(kept, () => login?.token !== kept.token)
if (login) makeLast(login)

export const cache = new Cache()

/** For search engines without WebSockets. They read what the server has written into the page. */
const noSocket = { send() {}, close() {}, addEventListener() {} }

export function openSocket() {
  try {
    return new WebSocket(`${location.origin.replace(/^http/, 'ws')}/socket`, compression)
  } catch {
    return noSocket
  }
}

export const connection = new ServerConnection({
  open: openSocket,
  cache,
  login: currentLogin,
  loginEnded: () => keepLogin(undefined),
  statusChanged: (now) => (online.value = now),
})

hasNetwork.value = navigator.onLine
addEventListener('offline', () => {
  hasNetwork.value = false
  connection.doubt()
})
addEventListener('online', () => {
  hasNetwork.value = true
  connection.reconnect()
})
/** Another tab has signed out, perhaps without a connection to tell the server. */
function leave(): void {
  login = undefined
  connection.leave()
}
addEventListener('storage', ({ key, newValue }) => {
  if (key === loginKey && !newValue && login) leave()
})
// A page in the browser's back/forward cache gets no events. Shown again, it must not show more than a newly loaded
// one.
addEventListener('pageshow', ({ persisted }) => {
  if (persisted && login && storedLogin()?.token !== login.token && !isLasting(login)) leave()
})
document.addEventListener('visibilitychange', () => {
  if (!document.hidden) connection.reconnect()
})
