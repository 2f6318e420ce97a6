import { call } from '@/client/platform/connection/calls'
import { confirmRemoval } from '@/client/platform/dialogs/removal'

/** Deletes a workout after a confirmation. Returns true if it was deleted. */
export function removeWorkout(id: string): Promise<boolean> {
  return confirmRemoval(() => call('removeWorkout', id), {
    warning: 'No podrás recuperar este workout una vez eliminado',
    done: 'El workout se ha eliminado correctamente',
  })
}
