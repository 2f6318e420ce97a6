import type { Workout } from '@/collections/workouts'
import { library } from '../library'
import { picturesOf } from './items'
import { coverOf } from './media'

const workouts = library<Workout>((db) => db.workouts, {
  use: 'exercisePhoto',
  picturesOf: ({ exercises = [] }) => picturesOf(exercises),
  coverOf: ({ exercises }) => exercises && coverOf(exercises),
})

export const mutations = {
  addWorkoutPrivate: workouts.add,
  duplicateWorkout: workouts.copy,
  updateWorkout: workouts.update,
  removeWorkout: workouts.remove,
}
