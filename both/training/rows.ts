import type { Workout } from '@/collections/workouts'
import { listed } from '../library'

/** The fields of a workout in the library's list: all but its items. */
export const workoutInList = [...listed, 'description', 'cover'] as const

/** A workout as the list sends it to the page. `wholeWorkout` returns it with its items. */
export type WorkoutRow = Pick<Workout, '_id' | typeof workoutInList[number]>

export const isWhole = (workout: WorkoutRow): workout is Workout => 'exercises' in workout
