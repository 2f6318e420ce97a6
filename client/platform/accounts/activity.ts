import { ask } from '../connection/calls'
import { currentLogin } from '../connection/page'
import { settings } from '../settings'

/** Tells the server that the signed-in user is here, with which page and where. Nobody waits for it. */
export function reportActivity(): void {
  const accountId = currentLogin()?.accountId
  if (!accountId) return
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  ask('registerActivityInApp', accountId, navigator.userAgent, `${settings.APP_VERSION}_7`, timeZone).catch(() => {})
}
