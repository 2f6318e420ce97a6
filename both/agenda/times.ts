import type { Instant } from '@/collections/types'

/** From what is typed in the fields of a form to what is stored, in the time zone of the device. */

/** A browser's date field takes years of up to six digits, which nothing here can read. */
export const isDay = (date: string): boolean => /^\d{4}-/.test(date)

/** "YYYY-MM-DD" at "HH:mm". */
export const startOf = (date: string, time: string): Instant => new Date(`${date}T${time}`).toISOString()

/** Midnight of "YYYY-MM-DD". */
export const dayOf = (date: string): Instant => startOf(date, '00:00')

/** Midnight of the day on which something starts. */
export const midnightBefore = (start: Instant): Instant => new Date(new Date(start).setHours(0, 0, 0, 0)).toISOString()

/** A duration of "hh:mm". */
export function minutesOf(duration: string): number {
  const [hours = 0, minutes = 0] = duration.split(':').map(Number)
  return hours * 60 + minutes
}

/** "YYYY-MM-DD" of a moment, as it is there. */
export const dayIn = (timeZone: string, moment: Instant | Date): string =>
  new Date(moment).toLocaleDateString('sv', { timeZone })

export const ownTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone
