import dayjs from 'dayjs'
import { midnightBefore } from '@/both/agenda/times'
import { type EventRow, sessionOf } from '@/both/planning/rows'
import { byId, dayText, noonOf } from '@/client/korvanaViews/common/calendar/days'
import type { Instant } from '@/collections/types'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'

export type AgendaMode = 'next' | 'past'

export type DayWeight = 'past' | 'today' | 'soon' | 'distant'

export interface DayEventGroup {
  /** "YYYY-MM-DD" */
  day: string
  eventsOfDateGroup: EventRow[]
}

/** Returns when today's events begin: at noon of yesterday, since their planner's midnight may be another hour here. */
export const todayBegins = (now: DateValue): Instant =>
  dayjs(now).subtract(1, 'day').hour(12).startOf('hour').toISOString()

const plannedAt = ({ createdAt }: EventRow) => Date.parse(createdAt)
/** Returns the time of a session. Events without an hour come first. */
const beginsAt = (event: EventRow) => Date.parse(sessionOf(event)?.date ?? '') || 0

/** Returns the midnight of the event's day. A session's day may be another one here than for its planner. */
function dateOf(event: EventRow): Instant {
  const session = sessionOf(event)
  return session ? midnightBefore(session.date) : event.date
}

/** Returns the days from today on, or from yesterday back. An event without its date yet is in neither list. */
export function agendaDays(events: EventRow[], mode: AgendaMode, today: Instant): DayEventGroup[] {
  const way = mode === 'next' ? 1 : -1
  const listed = events
    .map((event) => ({ event, date: dateOf(event) }))
    .filter(({ date }) => (mode === 'next' ? date >= today : date < today))
    .map(({ event, date }) => ({ event, day: dayText(noonOf(date)) }))
    // Events without an hour are sorted by when they were planned. The order in which they arrive depends on other
    // screens.
    .toSorted((a, b) => way * a.day.localeCompare(b.day) || beginsAt(a.event) - beginsAt(b.event)
      || plannedAt(a.event) - plannedAt(b.event) || byId(a.event, b.event))

  const days = new Map<string, EventRow[]>()
  for (const { event, day } of listed) days.set(day, [...(days.get(day) ?? []), event])
  return [...days].map(([day, eventsOfDateGroup]) => ({ day, eventsOfDateGroup }))
}
