import type { PlannedExercise } from '@/both/training/planned'
import { Exercises } from '@/client/platform/collections'

/** As it is called now. The copy that the workout has kept stands in for a record that is not there. */
export const exerciseName = ({ exerciseId, name }: PlannedExercise): string => Exercises.get(exerciseId)?.name ?? name
