import dayjs from 'dayjs'
import timezone from 'dayjs/plugin/timezone.js'
import utc from 'dayjs/plugin/utc.js'
import type { Instant } from '@/collections/types'
import { text } from '@/server/platform/arguments'
import type { Services } from '@/server/platform/services'
import { isTimeZone } from '@/server/platform/settings'

/** Days and hours as they are where a page stands, which need not be where the server does. */

dayjs.extend(utc)
dayjs.extend(timezone)

/** A device may name a zone that is newer than the server. */
export const timeZone = text(100).transform((name) => (isTimeZone(name) ? name : 'Europe/Madrid'))

/** Where somebody last opened the page, if that is known. */
export async function zoneOf({ db }: Pick<Services, 'db'>, accountId: string): Promise<string | undefined> {
  const zone = (await db.accounts.get(accountId, ['lastActivity.timeZone']))?.lastActivity?.timeZone
  return zone && isTimeZone(zone) ? zone : undefined
}

/** The moment at "HH:mm", so many calendar days after "YYYY-MM-DD". */
export const momentIn = (zone: string, date: string, daysLater: number, time = '00:00'): Instant =>
  dayjs.tz(`${dayjs.utc(date).add(daysLater, 'day').format('YYYY-MM-DD')} ${time}`, zone).toISOString()

/** "3 de mayo de 2027" */
export const dayInWords = (zone: string, moment: Instant): string =>
  new Date(moment).toLocaleDateString('es', { timeZone: zone, dateStyle: 'long' })

/** "lunes, 3 de mayo, 18:30" */
export const inWords = (zone: string, moment: Instant): string =>
  new Date(moment).toLocaleString('es', {
    timeZone: zone, weekday: 'long', day: 'numeric', month: 'long', hour: 'numeric', minute: '2-digit',
  })
