import { computed } from 'vue'
import { isWithin, wholeDay } from '@/client/korvanaViews/common/calendar/days'
import { tellUnmailed } from '@/client/korvanaViews/common/people/unmailed'
import { CalEventsProf, LiveSessions } from '@/client/platform/collections'
import { call } from '@/client/platform/connection/calls'
import { alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import type { DialogId } from '@/client/platform/dialogs/dialogIds'
import { closeDialog, openDialog } from '@/client/platform/dialogs/dialogs'
import { type Instant, now } from '@/collections/types'
import { type DayEventItem, itemsOf, type ItemType } from './items'
import { agendaState } from './shared/state'

/** The loaded items of the agenda, and the actions on them. Functions that open an editor set its mode, too. */

export const agendaItems = computed(() => itemsOf(LiveSessions.find(), CalEventsProf.find()))

export function itemsOn(day: Instant | undefined): DayEventItem[] {
  const range = wholeDay(day)
  return agendaItems.value.filter(({ date }) => isWithin(date, range))
}

/** Opens the list of a day's items, or the dialog for a new one if there are none. */
export function openDay(day: Instant): Promise<void> {
  if (!itemsOn(day).length) return newItem(day)
  agendaState['selected-date'] = day
  return openDialog('professionalDayTasks')
}

export function viewItem(id: string, type: ItemType | undefined): Promise<void> {
  agendaState.selectedEventPtId = id
  agendaState.selectedEventPtType = type
  return openDialog('viewEventModalPt')
}

export function newItem(day: Instant = now()): Promise<void> {
  agendaState['selected-date'] = day
  agendaState.editCalEventProf = false
  return openDialog('newEventModalPt')
}

export function editEvent(id: string): Promise<void> {
  agendaState.selectedEventPtId = id
  agendaState.editCalEventProf = true
  return openDialog('newEventModalPt')
}

export function newSession(day: Instant = now()): Promise<void> {
  agendaState['selected-date'] = day
  agendaState.editLiveSession = false
  return openDialog('newSessionModalId')
}

const removals = {
  liveSession: { method: 'deleteMeeting', done: 'La sesión se ha eliminado correctamente' },
  calEventProf: { method: 'deleteCalEventProf', done: 'El evento se ha eliminado correctamente' },
} as const

interface RemovalOptions {
  text?: string
  /** The dialog that has asked for the deletion. It closes once the item is deleted. */
  dialog?: DialogId
}

/** Deletes an item after a confirmation. Returns true if it was deleted. */
export async function removeItem(id: string, type: ItemType, asking: RemovalOptions): Promise<boolean> {
  const { text = 'No podrás recuperar este evento una vez eliminado', dialog } = asking
  const { method, done } = removals[type]
  const participants = type === 'liveSession' ? LiveSessions.get(id)?.participants : undefined
  if (!await confirmWhile({ text, confirmText: 'Si, eliminar', danger: true }, () => call(method, id))) return false
  if (dialog) await closeDialog(dialog)
  void alertTimed({ title: '¡Eliminado!', text: done })
  tellUnmailed(participants ?? [])
  return true
}
