import { type DayRange, isWithin, wholeDay } from '@/client/korvanaViews/common/calendar/days'
import { CalEvents } from '@/client/platform/collections'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { CalEvent } from '@/collections/calEvents'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'
import { planningState } from './state'

/** The ways from a client's calendar into its dialogs. */

/** The newest first. The cache may still hold those of the client who was open before. */
export const eventsOf = (clientId: string, days?: DayRange): CalEvent[] =>
  CalEvents.find((event) => event.clientId === clientId && !event.removed && (!days || isWithin(event.date, days)))
    .sort((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt))

/** Plans a task for that day, or for today. */
export function newEventClient(day?: DateValue): Promise<void> {
  planningState['selected-date'] = wholeDay(day).start
  return openDialog('newEventModal')
}

/** Lists the events of a day; for one that has none, plans the first. */
export function getArrayEventsDay(clientId: string, day: DateValue): Promise<void> {
  if (!eventsOf(clientId, wholeDay(day)).length) return newEventClient(day)
  planningState['selected-date'] = wholeDay(day).start
  return openDialog('clientDayEvents')
}

export function viewEvent(eventId: string): Promise<void> {
  planningState.selectedEventId = eventId
  return openDialog('viewEventModal')
}
