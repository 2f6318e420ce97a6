import { usable } from '@/both/library'
import { mutations } from '@/both/training/mutations'
import { workoutInList } from '@/both/training/rows'
import type { WorkoutCopy } from '@/collections/workouts'
import { id, opened, readFrom } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { trainerMutation } from '@/server/platform/mutations'
import { workout } from './shared/shapes'

/** The workouts of a team's library. */

const whole = readFrom<WorkoutCopy>()

export const workoutMethods = {
  addWorkoutPrivate: trainerMutation([whole(workout)], mutations.addWorkoutPrivate, { long: true }),
  duplicateWorkout: trainerMutation([id], mutations.duplicateWorkout),
  updateWorkout: trainerMutation([whole(workout.partial()), id, opened], mutations.updateWorkout, { long: true }),
  removeWorkout: trainerMutation([id], mutations.removeWorkout),
}

export const workoutPublications = {
  /** Workouts without their items. */
  allWorkouts: publication('trainer', [], ({ caller }) => [
    query('workouts', usable(caller), workoutInList),
  ]),

  workoutById: publication('trainer', [id], ({ caller }, _id) => [query('workouts', { ...usable(caller), _id })]),
}
