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

/** From when events are of today: noon of yesterday, since their planner's midnight need not be this device's. */
export const todayBegins = (now: DateValue): Instant =>
  dayjs(now).subtract(1, 'day').hour(12).startOf('hour').toISOString()

const plannedAt = ({ createdAt }: EventRow) => Date.parse(createdAt)
/** What has no hour comes before what has one. */
const beginsAt = (event: EventRow) => Date.parse(sessionOf(event)?.date ?? '') || 0

/** A session has an hour, which here may be of another day than its planner's. */
function dateOf(event: EventRow): Instant {
  const session = sessionOf(event)
  return session ? midnightBefore(session.date) : event.date
}

/** The days from today on, or from yesterday back. An event that has come without its date is on neither side. */
export function agendaDays(events: EventRow[], mode: AgendaMode, today: Instant): DayEventGroup[] {
  const way = mode === 'next' ? 1 : -1
  const listed = events
    .map((event) => ({ event, date: dateOf(event) }))
    .filter(({ date }) => (mode === 'next' ? date >= today : date < today))
    .map(({ event, date }) => ({ event, day: dayText(noonOf(date)) }))
    // Else as they were planned, wherever that was, and not as they have come: that depends on other screens.
    .toSorted((a, b) => way * a.day.localeCompare(b.day) || beginsAt(a.event) - beginsAt(b.event)
      || plannedAt(a.event) - plannedAt(b.event) || byId(a.event, b.event))

  const days = new Map<string, EventRow[]>()
  for (const { event, day } of listed) days.set(day, [...(days.get(day) ?? []), event])
  return [...days].map(([day, eventsOfDateGroup]) => ({ day, eventsOfDateGroup }))
}
