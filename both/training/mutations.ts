import type { Workout } from '@/collections/workouts'
import { type Content, library } from '../library'
import type { MutationContext } from '../platform/mutation'
import { picturesOf } from './items'
import { coverOf } from './media'

const workouts = library<Workout>((db) => db.workouts, {
  use: 'exercisePhoto',
  picturesOf: ({ exercises = [] }) => picturesOf(exercises),
})

export type WrittenWorkout = Omit<Content<Workout>, 'cover'>

export const mutations = {
  addWorkoutPrivate: (context: MutationContext, workout: WrittenWorkout) =>
    workouts.add(context, { ...workout, cover: coverOf(workout.exercises) }),

  updateWorkout(context: MutationContext, workout: Partial<WrittenWorkout>, id: string, opened?: string) {
    const { exercises } = workout
    return workouts.update(context, exercises ? { ...workout, cover: coverOf(exercises) } : workout, id, opened)
  },

  duplicateWorkout: workouts.copy,
  removeWorkout: workouts.remove,
}
