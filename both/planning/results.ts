import type { ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import type { WorkoutItem } from '@/collections/workouts'
import { isDone, isWork, workoutCompliance } from '../training/items'
import { withLogged } from '../training/logged'

/**
 * What a client logs of a workout goes into the plan as it stands at this moment: the trainer may have corrected it
 * while it was being done. Without a new photo the stored one stays.
 */
export function logWorkout(event: WorkoutEvent, items: WorkoutItem[], general: ResultGeneral, photos: string[]): void {
  // A page may have no more of the event than its row in the agenda.
  const exercises = withLogged(event.workout.exercises ?? items, items).map((item): WorkoutItem =>
    isWork(item) && isDone(item) ? { ...item, status: 'completed' } : item)
  event.workout.exercises = exercises
  event.workout.resultGeneral = { ...general, compliance: workoutCompliance(exercises) }
  event.commented = general.comments !== ''
  if (photos.length) event.workout.images = photos
}
