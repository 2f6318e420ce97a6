import { type Instant, now } from '@/collections/types'

/** Dates of the demonstration. They are counted from today, so that it is always up to date. */

export const daysFromNow = (days: number): Instant => new Date(Date.now() + days * 24 * 3600_000).toISOString()

/** Returns "YYYY-MM-DD". */
export const dayFromToday = (days: number): string => daysFromNow(days).slice(0, 10)

/** The moment at which the studio began to use Korvana. */
export const studioStart = daysFromNow(-320)

export function midnight(daysFromToday: number): Instant {
  const date = new Date()
  date.setHours(0, 0, 0, 0)
  date.setDate(date.getDate() + daysFromToday)
  return date.toISOString()
}

export function timeOf(daysAgo: number, hour: string): string {
  if (hour === 'now') return now()
  const [hours = 0, minutes] = hour.split(':').map(Number)
  const time = new Date()
  time.setDate(time.getDate() - daysAgo)
  time.setHours(hours, minutes, 0, 0)
  return time.toISOString()
}
