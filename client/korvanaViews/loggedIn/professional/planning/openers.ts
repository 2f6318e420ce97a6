import type { EventRow } from '@/both/planning/rows'
import { byId, type DayRange, isWithin, plannedDay, wholeDay } from '@/client/korvanaViews/common/calendar/days'
import { CalEvents } from '@/client/platform/collections'
import { busy } from '@/client/platform/dialogs/busy'
import type { DialogId } from '@/client/platform/dialogs/dialogIds'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import { toastError } from '@/client/platform/dialogs/toasts'
import { loadTemplate, template } from '@/client/platform/templates'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'
import { planningState } from './state'

/** The ways from a client's calendar into its dialogs. */

/** The newest first. The cache may still hold those of the client who was open before. */
export const eventsOf = (clientId: string, days?: DayRange): EventRow[] =>
  CalEvents.find((event) => event.clientId === clientId)
    .filter(({ date }) => !days || isWithin(plannedDay(date).toISOString(), days))
    .sort((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt) || byId(one, other))

/** They are not needed to see the month, so they come after it. */
export const loadDialogs = (): Promise<void> => loadTemplate('planningDialogs')

/** Whoever presses before they are there waits for them: his next press would open another over this one. */
async function open(dialog: DialogId): Promise<void> {
  try {
    if (!template('planningDialogs')) await busy(loadDialogs())
    await openDialog(dialog)
  } catch (error) {
    toastError(error)
  }
}

/** Plans a task for that day, or for today. */
export function newEventClient(day?: DateValue): Promise<void> {
  planningState['selected-date'] = wholeDay(day).start
  return open('newEventModal')
}

/** Lists the events of a day; for one that has none, plans the first. */
export function getArrayEventsDay(clientId: string, day: DateValue): Promise<void> {
  if (!eventsOf(clientId, wholeDay(day)).length) return newEventClient(day)
  planningState['selected-date'] = wholeDay(day).start
  return open('clientDayEvents')
}

export function viewEvent(eventId: string): Promise<void> {
  planningState.selectedEventId = eventId
  return open('viewEventModal')
}
