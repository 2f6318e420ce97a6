import { isWhole, type WorkoutRow } from '@/both/training/rows'
import { readOnce, readToOpen } from '@/client/korvanaViews/common/library/readOnce'
import { Workouts } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import type { Workout } from '@/collections/workouts'

/** Loads a workout with its items. If that fails, it tells the trainer why, and returns undefined. */
export const wholeWorkout = (id: string): Promise<Workout | undefined> => readToOpen(
  () => subscribe('workoutById', [id]), () => Workouts.whole(id, isWhole), 'Este workout ya no está en tu librería.',
)

/** Returns the library's workouts with exactly this name. */
export const workoutsNamed = (name: string): Promise<WorkoutRow[]> =>
  readOnce(() => subscribe('allWorkouts'), () => Workouts.find((workout) => workout.name === name && !workout.removed))
