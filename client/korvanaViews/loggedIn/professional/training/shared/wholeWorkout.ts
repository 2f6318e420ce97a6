import { isWhole, type WorkoutRow } from '@/both/training/rows'
import { readOnce } from '@/client/korvanaViews/common/library/readOnce'
import { Workouts } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { toast } from '@/client/platform/dialogs/toasts'
import type { Workout } from '@/collections/workouts'

/** Lists leave out the items of their workouts. This gives one with them, once they have come. */
export function storedWorkout(id?: string): Workout | undefined {
  const workout = Workouts.get(id)
  return workout && isWhole(workout) ? workout : undefined
}

/** Fetches a workout with its items, or tells the trainer that it is gone. */
export async function wholeWorkout(id: string): Promise<Workout | undefined> {
  const workout = await readOnce(() => subscribe('workoutById', [id]), () => storedWorkout(id))
  if (workout) return workout
  toast('Este workout ya no está en tu librería.', { kind: 'error', position: 'bottom-left' })
  return undefined
}

/** The library's workouts of exactly this name. */
export const workoutsNamed = (name: string): Promise<WorkoutRow[]> =>
  readOnce(() => subscribe('allWorkouts'), () => Workouts.find((workout) => workout.name === name && !workout.removed))
