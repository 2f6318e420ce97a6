import dayjs from 'dayjs'
import type { Instant } from '@/collections/types'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'

/** Days of the device's calendar. The way from a date field to a midnight is `dayOf` of both/agenda/times.ts. */

/** From the midnight of the first day to the one after the last. */
export interface DayRange {
  start: Instant
  end: Instant
}

/** "YYYY-MM-DD", as a date field holds it; today's unless a date is given. */
export const dayText = (date?: DateValue): string => dayjs(date ?? undefined).format('YYYY-MM-DD')

/** At the same time of day, also across a change of summer time. */
export const addDays = (date: Instant, days: number): Instant => dayjs(date).add(days, 'day').toISOString()

/** The same time of day on the day "YYYY-MM-DD". */
export const movedTo = (day: string, date: Instant): Instant =>
  dayjs(`${day}T${dayjs(date).format('HH:mm')}`).toISOString()

/** An event is dated at its planner's midnight: half a day later it is that day in all zones near his. */
export const noonOf = (date: Instant): Instant => dayjs(date).add(12, 'hour').toISOString()

/** The device's midnight of an event's day. Without the date library: it is asked of years of events at once. */
export function plannedDay(date: Instant): Date {
  const noon = new Date(Date.parse(date) + 12 * 3_600_000)
  return new Date(noon.getFullYear(), noon.getMonth(), noon.getDate())
}

export function wholeDay(date: DateValue): DayRange {
  const start = dayjs(date ?? undefined).startOf('day')
  return { start: start.toISOString(), end: start.add(1, 'day').startOf('day').toISOString() }
}

export const isWithin = (date: Instant, { start, end }: DayRange): boolean => start <= date && date < end

/** The order of what was planned at once, as a program is. */
export const byId = (one: { _id: string }, other: { _id: string }): number => (one._id < other._id ? -1 : 1)
