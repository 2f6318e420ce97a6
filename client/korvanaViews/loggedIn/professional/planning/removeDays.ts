import { addDays, type DayRange } from '@/client/korvanaViews/common/calendar/days'
import { tellUnmailed } from '@/client/korvanaViews/common/people/unmailed'
import { busyCall } from '@/client/platform/connection/calls'
import { alertTimed, choose, confirm } from '@/client/platform/dialogs/alerts'
import { toastError } from '@/client/platform/dialogs/toasts'
import { formatLocalDate } from '@/imports/startup/client/helpers/template/date-time'
import { eventsOf } from './openers'

/** Deletes the events of these days after two questions. Returns false if it was cancelled or has failed. */
export async function removeDays(clientId: string, days: DayRange): Promise<boolean> {
  const isSure = await confirm({
    text: ` Desea borrar todos los eventos desde ${formatLocalDate(days.start)} `
      + `hasta ${formatLocalDate(addDays(days.end, -1))}`,
    cancelText: 'No, atras',
    confirmText: 'Si, borrar eventos',
    danger: true,
  })
  const answer = isSure && await choose({
    title: '¿Quieres borrar los eventos completados?',
    text: ' Si borra los eventos completados. No se podrán recuperar los eventos ni resultados',
    denyText: 'No, mantener completados',
    confirmText: 'Si, borrar completados',
    danger: true,
  })
  if (!answer) return false

  const keepCompleted = answer === 'deny'
  const events = eventsOf(clientId, days).filter(({ completed }) => !(keepCompleted && completed))
  const ids = events.map(({ _id }) => _id)
  try {
    const count = ids.length && await busyCall('removeEventsToClient', ids, { keepCompleted })
    void alertTimed(count !== 0
      ? { title: '¡Eliminados!', text: 'Los eventos se han eliminado correctamente' }
      : { icon: 'info', title: 'No hay eventos!', text: 'No hay eventos en las fechas selecionadas!' })
    if (events.some(({ type }) => type === 'liveSession')) tellUnmailed([clientId])
    return true
  } catch (error) {
    toastError(error)
    return false
  }
}
