import dayjs from 'dayjs'
import { dayText, noonOf } from '@/client/korvanaViews/common/calendar/days'
import type { CalEvent } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'

export type AgendaMode = 'next' | 'past'

export interface DayEventGroup {
  /** "YYYY-MM-DD" */
  day: string
  eventsOfDateGroup: CalEvent[]
}

/** From when events are of today: noon of yesterday, since their planner's midnight need not be this device's. */
export const todayBegins = (now = new Date()): Instant =>
  dayjs(now).subtract(1, 'day').hour(12).startOf('hour').toISOString()

const plannedAt = ({ createdAt }: CalEvent) => Date.parse(createdAt)

/** The days from today on, or from yesterday back. An event that has come without its date is on neither side. */
export function agendaDays(events: CalEvent[], mode: AgendaMode, today: Instant): DayEventGroup[] {
  const way = mode === 'next' ? 1 : -1
  const listed = events
    .filter(({ date }) => (mode === 'next' ? date >= today : date < today))
    // Within a day as they were planned: the order in which they have come depends on the screens seen before.
    .toSorted((a, b) => way * (Date.parse(a.date) - Date.parse(b.date)) || plannedAt(a) - plannedAt(b))

  const days = new Map<string, CalEvent[]>()
  for (const event of listed) {
    const day = dayText(noonOf(event.date))
    days.set(day, [...(days.get(day) ?? []), event])
  }
  return [...days].map(([day, eventsOfDateGroup]) => ({ day, eventsOfDateGroup }))
}
