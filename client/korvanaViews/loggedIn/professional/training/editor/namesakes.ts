import type { EventRow } from '@/both/planning/rows'
import { plannedDay } from '@/client/korvanaViews/common/calendar/days'

/** The client's other workouts of this name, from the event's day on. What he has done stays as he did it. */
export const laterNamesakes = (event: EventRow, events: readonly EventRow[]): EventRow[] =>
  events.filter(({ _id, clientId, type, title, date, completed }) =>
    _id !== event._id && clientId === event.clientId && type === 'workout' && title === event.title
    && plannedDay(date) >= plannedDay(event.date) && !completed)
