import type { Area } from '@/server/platform/area'
import { tagMethods } from './tags'
import { workoutMethods } from './workouts'

/** Exercises and workouts. */
export const training = {
  indexes: {
    exercises: { fields: ['team', 'public'] },
    workouts: { fields: ['team', 'public'] },
  },
  methods: { ...workoutMethods, ...tagMethods },
} satisfies Area
