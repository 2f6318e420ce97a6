import { ask } from '../connection/calls'
import { currentLogin } from '../connection/page'
import { settings } from '../settings'
import { timeZone } from '../timeZone'

const dayNow = () => new Date().toDateString()
let reportedOn = ''

/** Tells the server that the signed-in user is here, with which page and where. Nobody waits for it. */
export function reportActivity(): void {
  const accountId = currentLogin()?.accountId
  if (!accountId) return
  reportedOn = dayNow()
  ask('registerActivityInApp', accountId, navigator.userAgent, `${settings.APP_VERSION}_7`, timeZone.value)
    .catch(() => {})
}

/** A page stays open for weeks: whoever presses something on it another day is here on that day too. */
addEventListener('click', () => void (reportedOn && reportedOn !== dayNow() && reportActivity()))
