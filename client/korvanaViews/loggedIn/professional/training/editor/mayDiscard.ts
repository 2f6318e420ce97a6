import { confirm } from '@/client/platform/dialogs/alerts'
import type { WorkoutCopy } from '@/collections/workouts'
import { type Draft, draftOf, workoutOf } from './items'

export const isChanged = (draft: Draft, source?: WorkoutCopy): boolean =>
  JSON.stringify(workoutOf(draft)) !== JSON.stringify(workoutOf(draftOf(source)))

/** A slip of the finger must not cost a workout: asks before changes are thrown away. */
export const mayDiscard = (): Promise<boolean> =>
  confirm({
    title: '¿Descartar los cambios?',
    text: 'Lo que has cambiado en este workout no se ha guardado.',
    cancelText: 'Seguir editando',
    confirmText: 'Descartar',
    danger: true,
  })
