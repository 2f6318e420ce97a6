import { confirm } from '@/client/platform/dialogs/alerts'
import type { WorkoutCopy } from '@/collections/workouts'
import { type Draft, draftOf, workoutOf } from './items'

/** A slip of the finger must not cost a workout: asks before changes are thrown away. */
export const mayDiscard = (draft: Draft, source?: WorkoutCopy): boolean | Promise<boolean> =>
  JSON.stringify(workoutOf(draft)) === JSON.stringify(workoutOf(draftOf(source)))
  || confirm({
    title: '¿Descartar los cambios?',
    text: 'Lo que has cambiado en este workout no se ha guardado.',
    cancelText: 'Seguir editando',
    confirmText: 'Descartar',
    danger: true,
  })
