import type { Workout } from '@/collections/workouts'
import { listed } from '../library'

/** What the library's list gives of a workout: all but its items. */
export const workoutInList = [...listed, 'description', 'cover'] as const

/** A workout as a page has it from the list. `wholeWorkout` gives the rest. */
export type WorkoutRow = Pick<Workout, '_id' | typeof workoutInList[number]>

export const isWhole = (workout: WorkoutRow): workout is Workout => 'exercises' in workout
