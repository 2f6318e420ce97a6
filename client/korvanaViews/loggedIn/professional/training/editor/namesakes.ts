import { plannedDay } from '@/client/korvanaViews/common/calendar/days'
import type { CalEvent } from '@/collections/calEvents'

type Listed = Pick<CalEvent, '_id' | 'clientId' | 'type' | 'title' | 'date' | 'completed'>

/** The client's other workouts of this name, from the event's day on. What he has done stays as he did it. */
export const laterNamesakes = <Event extends Listed>(event: Listed, events: readonly Event[]): Event[] =>
  events.filter(({ _id, clientId, type, title, date, completed }) =>
    _id !== event._id && clientId === event.clientId && type === 'workout' && title === event.title
    && plannedDay(date) >= plannedDay(event.date) && !completed)
