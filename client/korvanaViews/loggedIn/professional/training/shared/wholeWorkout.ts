import { isWhole, type WorkoutRow } from '@/both/training/rows'
import { readOnce, readToOpen } from '@/client/korvanaViews/common/library/readOnce'
import { Workouts } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import type { Workout } from '@/collections/workouts'

/** Fetches a workout with its items, or tells the trainer why it cannot. */
export const wholeWorkout = (id: string): Promise<Workout | undefined> => readToOpen(
  () => subscribe('workoutById', [id]), () => Workouts.whole(id, isWhole), 'Este workout ya no está en tu librería.',
)

/** The library's workouts of exactly this name. */
export const workoutsNamed = (name: string): Promise<WorkoutRow[]> =>
  readOnce(() => subscribe('allWorkouts'), () => Workouts.find((workout) => workout.name === name && !workout.removed))
