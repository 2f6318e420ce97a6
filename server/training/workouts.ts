import { bodies } from '@/both/training/bodies'
import { id } from '@/server/platform/arguments'
import { forTrainers } from '@/server/platform/bodies'
import { workout } from './shared/shapes'

/** The workouts of a team's library. */

export const workoutMethods = {
  duplicateWorkout: forTrainers([id], bodies.duplicateWorkout),
  updateWorkout: forTrainers([workout.partial(), id], bodies.updateWorkout),
  removeWorkout: forTrainers([id], bodies.removeWorkout),
}
