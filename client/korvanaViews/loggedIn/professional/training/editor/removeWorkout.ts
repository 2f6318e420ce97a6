import { alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import { call } from '@/client/platform/line/calls'

/** Asks first; tells whether the workout was removed. */
export async function removeWorkout(id: string): Promise<boolean> {
  const text = 'No podrás recuperar este workout una vez eliminado'
  const question = { text, confirmText: 'Si, eliminar', danger: true }
  if (!await confirmWhile(question, () => call('removeWorkout', id))) return false
  void alertTimed({ title: '¡Eliminado!', text: 'El workout se ha eliminado correctamente' })
  return true
}
