import dayjs from 'dayjs'
import { timeZone } from '@/client/platform/timeZone'
import type { Instant } from '@/collections/types'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'

/** Days in the device's time zone. `dayOf` of both/agenda/times.ts returns the midnight for a date field's text. */

/** A range of days, from the first one's midnight to the midnight after the last. */
export interface DayRange {
  start: Instant
  end: Instant
}

/** Returns a day as "YYYY-MM-DD" for a date field, by default today. */
export const dayText = (date?: DateValue): string => dayjs(date ?? undefined).format('YYYY-MM-DD')

/** Returns the same time of day `days` later, even across a change of summer time. */
export const addDays = (date: Instant, days: number): Instant => dayjs(date).add(days, 'day').toISOString()

/** Moves `date` to another day, "YYYY-MM-DD", at the same time of day. */
export const movedTo = (day: string, date: Instant): Instant =>
  dayjs(`${day}T${dayjs(date).format('HH:mm')}`).toISOString()

/** Returns an event's noon. Events are dated at their planner's midnight; noon is on that day in all nearby zones. */
export const noonOf = (date: Instant): Instant => dayjs(date).add(12, 'hour').toISOString()

/** Returns the device's midnight before a moment. Without the date library, which is too slow for years of events. */
function midnightOf(moment: number): Date {
  // Read so that calendars are computed again when the device comes to another time zone.
  void timeZone.value
  const date = new Date(moment)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate())
}

/** Returns the device's midnight of the day for which a task was planned. */
export const plannedDay = (date: Instant): Date => midnightOf(Date.parse(date) + 12 * 3_600_000)

/**
 * Returns the device's midnight of an event's day. A session is on the day on which it begins here: a client who has
 * booked it in another time zone may have it on the day before or after.
 */
export function dayOfEvent({ type, date, payload }: { type: string; date: Instant; payload?: object }): Date {
  if (type === 'liveSession' && payload && 'date' in payload && typeof payload.date === 'string') {
    return midnightOf(Date.parse(payload.date))
  }
  return plannedDay(date)
}

export function wholeDay(date: DateValue): DayRange {
  const start = dayjs(date ?? undefined).startOf('day')
  return { start: start.toISOString(), end: start.add(1, 'day').startOf('day').toISOString() }
}

export const isWithin = (date: Instant, { start, end }: DayRange): boolean => start <= date && date < end

/** Sorts by `_id`. Events that were planned together, as by a program, keep their order. */
export const byId = (one: { _id: string }, other: { _id: string }): number => (one._id < other._id ? -1 : 1)
