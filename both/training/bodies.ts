import type { Workout } from '@/collections/workouts'
import { library } from '../library'

const workouts = library<Workout>((db) => db.workouts)

export const bodies = {
  duplicateWorkout: workouts.copy,
  updateWorkout: workouts.update,
  removeWorkout: workouts.remove,
}
