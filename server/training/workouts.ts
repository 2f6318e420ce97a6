import { listed, usable } from '@/both/library'
import { bodies } from '@/both/training/bodies'
import { id, opened } from '@/server/platform/arguments'
import { forTrainers } from '@/server/platform/bodies'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { workout } from './shared/shapes'

/** The workouts of a team's library. */

export const workoutMethods = {
  addWorkoutPrivate: forTrainers([workout], bodies.addWorkoutPrivate, { long: true }),
  duplicateWorkout: forTrainers([id], bodies.duplicateWorkout),
  updateWorkout: forTrainers([workout.partial(), id, opened], bodies.updateWorkout, { long: true }),
  removeWorkout: forTrainers([id], bodies.removeWorkout),
}

export const workoutPublications = {
  /** Without their items. */
  allWorkouts: publication('trainer', [], ({ caller }) => [
    query('workouts', usable(caller), [...listed, 'description']),
  ]),

  workoutById: publication('trainer', [id], ({ caller }, _id) => [query('workouts', { ...usable(caller), _id })]),
}
