import type { Workout } from '@/collections/workouts'
import { library } from '../library'
import { picturesOf } from './items'

const workouts = library<Workout>((db) => db.workouts, {
  use: 'exercisePhoto',
  picturesOf: ({ exercises = [] }) => picturesOf(exercises),
})

export const mutations = {
  addWorkoutPrivate: workouts.add,
  duplicateWorkout: workouts.copy,
  updateWorkout: workouts.update,
  removeWorkout: workouts.remove,
}
