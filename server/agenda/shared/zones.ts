import { Temporal } from 'temporal-polyfill'
import { oneOf } from '@/both/platform/selector'
import type { Instant } from '@/collections/types'
import { text } from '@/server/platform/arguments'
import type { Services } from '@/server/platform/services'
import { isTimeZone } from '@/server/platform/settings'

/** Days and hours as they are where a page stands, which need not be where the server does. */

/** A device may name a zone that is newer than the server. */
export const timeZone = text(100).transform((name) => (isTimeZone(name) ? name : 'Europe/Madrid'))

/** Where each of these people has last opened the page, by the ids of their accounts. Of some it is not known. */
export async function zonesOf({ db }: Pick<Services, 'db'>, accountIds: string[]): Promise<Map<string, string>> {
  const accounts = await db.accounts.find({ _id: oneOf(accountIds) }, ['lastActivity.timeZone'])
  const named = accounts.map(({ _id, lastActivity }) => [_id, lastActivity?.timeZone ?? ''] as const)
  const known = new Set([...new Set(named.map(([, zone]) => zone))].filter(isTimeZone))
  return new Map(named.filter(([, zone]) => known.has(zone)))
}

/** The moment at "HH:mm", so many calendar days after "YYYY-MM-DD". */
export function momentIn(zone: string, date: string, daysLater: number, time = '00:00'): Instant {
  const day = Temporal.PlainDate.from(date).add({ days: daysLater })
  return new Date(day.toZonedDateTime({ timeZone: zone, plainTime: time }).epochMilliseconds).toISOString()
}

/** "3 de mayo de 2027" */
export const dayInWords = (zone: string, moment: Instant): string =>
  new Date(moment).toLocaleDateString('es', { timeZone: zone, dateStyle: 'long' })

/** "lunes, 3 de mayo, 18:30", or with the zone's name "lunes, 3 de mayo, 12:30 hora de Nueva York" */
export const inWords = (zone: string, moment: Instant, timeZoneName?: 'shortGeneric'): string =>
  // Spain's Spanish has only letters for some zones, as "WET" for that of the Canary Islands.
  new Date(moment).toLocaleString(timeZoneName ? 'es-419' : 'es', {
    timeZone: zone, weekday: 'long', day: 'numeric', month: 'long', hour: 'numeric', minute: '2-digit',
    hourCycle: 'h23', timeZoneName,
  })
