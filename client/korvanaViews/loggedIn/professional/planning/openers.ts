import type { EventRow } from '@/both/planning/rows'
import { byId, dayOfEvent, type DayRange, isWithin, wholeDay } from '@/client/korvanaViews/common/calendar/days'
import { CalEvents } from '@/client/platform/collections'
import { busy } from '@/client/platform/dialogs/busy'
import type { DialogId } from '@/client/platform/dialogs/dialogIds'
import { openDialog } from '@/client/platform/dialogs/dialogs'
import { toastError } from '@/client/platform/dialogs/toasts'
import { loadTemplate, template } from '@/client/platform/templates'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'
import { planningState } from './state'

/** Functions that open the dialogs of a client's calendar. */

/** Returns the client's events, the newest first. The cache may also contain those of the previous client. */
export const eventsOf = (clientId: string, days?: DayRange): EventRow[] =>
  CalEvents.find((event) => event.clientId === clientId)
    .filter((event) => !days || isWithin(dayOfEvent(event).toISOString(), days))
    .sort((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt) || byId(one, other))

/** Loads the dialogs. They are a separate module, because a month can be shown without them. */
export const loadDialogs = (): Promise<void> => loadTemplate('planningDialogs')

/** Opens a dialog. The page is blocked until the dialogs are loaded, or the next press would open a second one. */
async function open(dialog: DialogId): Promise<void> {
  try {
    if (!template('planningDialogs')) await busy(loadDialogs())
    await openDialog(dialog)
  } catch (error) {
    toastError(error)
  }
}

/** Opens the form for a new task on that day, or on today. */
export function newEventClient(day?: DateValue): Promise<void> {
  planningState['selected-date'] = wholeDay(day).start
  return open('newEventModal')
}

/** Opens the list of a day's events, or the form for a new task if there are none. */
export function getArrayEventsDay(clientId: string, day: DateValue): Promise<void> {
  if (!eventsOf(clientId, wholeDay(day)).length) return newEventClient(day)
  planningState['selected-date'] = wholeDay(day).start
  return open('clientDayEvents')
}

export function viewEvent(eventId: string): Promise<void> {
  planningState.selectedEventId = eventId
  return open('viewEventModal')
}
