import type { EventRow } from '@/both/planning/rows'
import { plannedDay } from '@/client/korvanaViews/common/calendar/days'

/** Returns the client's other workouts with the same name, from the event's day on. Completed ones stay unchanged. */
export const laterNamesakes = (event: EventRow, events: readonly EventRow[]): EventRow[] =>
  events.filter(({ _id, clientId, type, title, date, completed }) =>
    _id !== event._id && clientId === event.clientId && type === 'workout' && title === event.title
    && plannedDay(date) >= plannedDay(event.date) && !completed)
