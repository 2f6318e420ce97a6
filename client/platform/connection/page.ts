import { compression } from '@/both/platform/chunks'
import { withStorage } from '../device/storage'
import { Cache } from './cache'
import { forgetLasting, isLasting, keepLasting } from './lastingLogin'
import { hasNetwork, online } from './online'
import { type Login, ServerConnection } from './serverConnection'

/** This page's own cache, connection and login. */

const loginKey = 'korvana-login'

const storedLogin = (): Login | undefined =>
  withStorage((storage) => JSON.parse(storage.getItem(loginKey) ?? 'null') as Login | null) ?? undefined

let login = storedLogin()

export const currentLogin = () => login

export function keepLogin(next: Login | undefined): void {
  // Another tab may have signed in anew since.
  const stored = storedLogin()
  const isOwn = !stored || stored.token === login?.token
  login = next
  // Where the browser refuses, it lasts in cookies.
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

/** Those of search engines may know no sockets at all. They read what the page has brought. */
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
/** Signed out elsewhere in this browser, which the server may not have heard yet. */
function leave(): void {
  login = undefined
  connection.leave()
}
addEventListener('storage', ({ key, newValue }) => {
  if (key === loginKey && !newValue && login) leave()
})
// While the browser keeps a page for Back, it hears of nothing. It then shows no more than one that is loaded anew.
addEventListener('pageshow', ({ persisted }) => {
  if (persisted && login && storedLogin()?.token !== login.token && !isLasting(login)) leave()
})
document.addEventListener('visibilitychange', () => {
  if (!document.hidden) connection.reconnect()
})
