import { ask } from '../connection/calls'
import { currentLogin } from '../connection/page'
import { settings } from '../settings'
import { timeZone } from '../timeZone'

const dayNow = () => new Date().toDateString()
let reportedOn = ''

/** Reports the user as active, with the browser, the app's version and the time zone. Nothing waits for it. */
export function reportActivity(): void {
  const accountId = currentLogin()?.accountId
  if (!accountId) return
  reportedOn = dayNow()
  ask('registerActivityInApp', accountId, navigator.userAgent, `${settings.APP_VERSION}_7`, timeZone.value)
    .catch(() => {})
}

/** A page may stay open for weeks, so the first click of each day reports its user as active on that day. */
addEventListener('click', () => void (reportedOn && reportedOn !== dayNow() && reportActivity()))
