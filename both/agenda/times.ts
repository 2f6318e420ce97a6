import type { Instant } from '@/collections/types'

/** Converts what is typed into the date and time fields of a form to what is stored, in the time zone of the device. */

/** True for a date with a year of four digits. A browser's date field accepts six, which nothing here can read. */
export const isDay = (date: string): boolean => /^\d{4}-/.test(date)

/** Returns the moment of "YYYY-MM-DD" at "HH:mm". */
export const startOf = (date: string, time: string): Instant => new Date(`${date}T${time}`).toISOString()

/** Returns the midnight at which "YYYY-MM-DD" begins. */
export const dayOf = (date: string): Instant => startOf(date, '00:00')

/** Returns the midnight at which the day of `start` begins. */
export const midnightBefore = (start: Instant): Instant => new Date(new Date(start).setHours(0, 0, 0, 0)).toISOString()

/** Returns the minutes of a duration such as "01:30". */
export function minutesOf(duration: string): number {
  const [hours = 0, minutes = 0] = duration.split(':').map(Number)
  return hours * 60 + minutes
}

/** Returns the date of a moment in this time zone, as "YYYY-MM-DD". */
export const dayIn = (timeZone: string, moment: Instant | Date): string =>
  new Date(moment).toLocaleDateString('sv', { timeZone })

export const ownTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone
