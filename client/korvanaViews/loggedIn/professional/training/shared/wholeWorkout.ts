import { isWhole, type WorkoutRow } from '@/both/training/rows'
import { readOnce } from '@/client/korvanaViews/common/library/readOnce'
import { Workouts } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { toast } from '@/client/platform/dialogs/toasts'
import type { Workout } from '@/collections/workouts'

/** Fetches a workout with its items, or tells the trainer that it is gone. */
export async function wholeWorkout(id: string): Promise<Workout | undefined> {
  const workout = await readOnce(() => subscribe('workoutById', [id]), () => Workouts.whole(id, isWhole))
  if (workout) return workout
  toast('Este workout ya no está en tu librería.', { kind: 'error', position: 'bottom-left' })
  return undefined
}

/** The library's workouts of exactly this name. */
export const workoutsNamed = (name: string): Promise<WorkoutRow[]> =>
  readOnce(() => subscribe('allWorkouts'), () => Workouts.find((workout) => workout.name === name && !workout.removed))
