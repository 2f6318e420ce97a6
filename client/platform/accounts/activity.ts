import { ask } from '../connection/calls'
import { currentLogin } from '../connection/page'
import { settings } from '../settings'
import { timeZone } from '../timeZone'

/** Tells the server that the signed-in user is here, with which page and where. Nobody waits for it. */
export function reportActivity(): void {
  const accountId = currentLogin()?.accountId
  if (!accountId) return
  ask('registerActivityInApp', accountId, navigator.userAgent, `${settings.APP_VERSION}_7`, timeZone.value)
    .catch(() => {})
}
