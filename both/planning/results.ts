import type { ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import type { WorkoutItem } from '@/collections/workouts'
import { workoutCompliance } from '../training/items'

/** What a client logs of a workout goes into its event. Without a new photo the stored one stays. */
export function logWorkout(event: WorkoutEvent, items: WorkoutItem[], general: ResultGeneral, photos: string[]): void {
  event.workout.exercises = items
  event.workout.resultGeneral = { ...general, compliance: workoutCompliance(items) }
  event.commented = general.comments !== ''
  if (photos.length) event.workout.images = photos
}
