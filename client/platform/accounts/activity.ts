import { now } from '@/collections/types'
import { ask } from '../connection/calls'
import { currentLogin } from '../connection/page'
import { settings } from '../settings'
import { timeZone } from '../timeZone'

/** The day in UTC, in which the list of the team shows the last activity. */
const dayNow = () => now().slice(0, 10)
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
