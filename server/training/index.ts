import type { Area } from '@/server/platform/area'
import { completeCatalogue } from './catalogue'
import { exerciseMethods, exercisePublications } from './exercises'
import { historyMethods } from './history'
import { sheetMethods } from './sheets'
import { tagMethods } from './tags'
import { workoutMethods, workoutPublications } from './workouts'

/** Exercises and workouts. */
export const training = {
  indexes: {
    exercises: { fields: ['team', 'public'] },
    workouts: { fields: ['team', 'public'] },
  },
  methods: { ...exerciseMethods, ...workoutMethods, ...tagMethods, ...sheetMethods, ...historyMethods },
  publications: { ...exercisePublications, ...workoutPublications },
  start: completeCatalogue,
} satisfies Area
