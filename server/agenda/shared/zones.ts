import { Temporal } from 'temporal-polyfill'
import { oneOf } from '@/both/platform/selector'
import type { Instant } from '@/collections/types'
import { text } from '@/server/platform/arguments'
import type { Services } from '@/server/platform/services'
import { isTimeZone } from '@/server/platform/settings'

/** Dates and times in the time zones of people, which may differ from the server's. */

/** The time zone that a device names. The server may be older than the zone, and then takes Madrid's. */
export const timeZone = text(100).transform((name) => (isTimeZone(name) ? name : 'Europe/Madrid'))

/** Returns the time zones in which people last opened the page, by account id. Unknown ones are left out. */
export async function zonesOf({ db }: Pick<Services, 'db'>, accountIds: string[]): Promise<Map<string, string>> {
  const accounts = await db.accounts.find({ _id: oneOf(accountIds) }, ['lastActivity.timeZone'])
  const named = accounts.map(({ _id, lastActivity }) => [_id, lastActivity?.timeZone ?? ''] as const)
  const known = new Set([...new Set(named.map(([, zone]) => zone))].filter(isTimeZone))
  return new Map(named.filter(([, zone]) => known.has(zone)))
}

/** Returns the moment at `time` ("HH:mm"), `daysLater` calendar days after `date` ("YYYY-MM-DD"). */
export function momentIn(zone: string, date: string, daysLater: number, time = '00:00'): Instant {
  const day = Temporal.PlainDate.from(date).add({ days: daysLater })
  return new Date(day.toZonedDateTime({ timeZone: zone, plainTime: time }).epochMilliseconds).toISOString()
}

/** Returns "3 de mayo de 2027". */
export const dayInWords = (zone: string, moment: Instant): string =>
  new Date(moment).toLocaleDateString('es', { timeZone: zone, dateStyle: 'long' })

/** Returns "lunes, 3 de mayo, 18:30", or with the zone's name "lunes, 3 de mayo, 12:30 hora de Nueva York". */
export const inWords = (zone: string, moment: Instant, timeZoneName?: 'shortGeneric'): string =>
  // In Spain's locale some zones only have an abbreviation, such as "WET" for the Canary Islands.
  new Date(moment).toLocaleString(timeZoneName ? 'es-419' : 'es', {
    timeZone: zone, weekday: 'long', day: 'numeric', month: 'long', hour: 'numeric', minute: '2-digit',
    hourCycle: 'h23', timeZoneName,
  })
