import type { PlannedExercise } from '@/both/training/planned'
import { Exercises } from '@/client/platform/collections'

/** Returns the exercise's current name, or the one stored in the workout if its record is missing. */
export const exerciseName = ({ exerciseId, name }: PlannedExercise): string => Exercises.get(exerciseId)?.name ?? name
