import type { CalEvent, ResultCardio, ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import type { WorkoutItem } from '@/collections/workouts'
import { changesOf } from '../platform/edits'
import { isDone, isWork, workoutCompliance } from '../training/items'
import { withLogged } from '../training/logged'

/** A workout as a page had it when something was logged there. */
export interface KnownWorkout {
  exercises: WorkoutItem[]
  resultGeneral: ResultGeneral
}

/**
 * What a client logs of a workout goes into the plan as it stands at this moment: the trainer may have corrected it
 * while it was being done, and another device logged more of it. Without a new photo the stored one stays.
 */
export function logWorkout(
  event: WorkoutEvent, items: WorkoutItem[], general: ResultGeneral, photos: string[], known?: KnownWorkout,
): void {
  const { workout } = event
  // A page may have no more of the event than its row in the agenda.
  const exercises = withLogged(workout.exercises ?? items, items, known?.exercises).map((item): WorkoutItem =>
    isWork(item) && isDone(item) ? { ...item, status: 'completed' } : item)
  const written = known ? { ...workout.resultGeneral, ...changesOf(general, known.resultGeneral) } : general
  workout.exercises = exercises
  workout.resultGeneral = { ...general, ...written, compliance: workoutCompliance(exercises) }
  event.commented = workout.resultGeneral.comments !== ''
  if (photos.length) workout.images = photos
}

/** `known` is what its form was filled with: what was left alone stays as another device has logged it since. */
export function logCardio(
  event: Extract<CalEvent, { resultCardio?: ResultCardio }>, result: ResultCardio, known?: ResultCardio,
): void {
  const stored = event.resultCardio
  event.resultCardio = !known || !stored ? result : {
    ...stored,
    ...changesOf(result, known),
    target: { ...stored.target, ...changesOf(result.target, known.target) },
  }
}
