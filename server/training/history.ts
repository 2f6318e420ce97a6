import { containing, not, type Selector } from '@/both/platform/selector'
import { exercisesOf } from '@/both/training/planned'
import type { ExerciseHistoryEntry } from '@/collections/calEvents'
import type { SimpleItem, SupersetItem } from '@/collections/workouts'
import { id } from '@/server/platform/arguments'
import { elements } from '@/server/platform/database/documents/fields'
import { method } from '@/server/platform/declare'

/** Selects the items of a workout that contain the exercise, alone or in a superset. */
const doing = (exerciseId: string): Selector<SimpleItem | SupersetItem> => ({
  anyOf: [{ exerciseId }, { supersetExercises: containing({ supersetExerciseId: exerciseId }) }],
})

export const historyMethods = {
  /** Returns each use of the exercise in workouts that the caller has completed, the newest first. */
  getExerciseHistory: method('client', [id], async ({ db, caller }, exerciseId) => {
    const events = await db.calEvents.find({
      clientId: caller.clientId,
      completed: true,
      removed: not(true),
      anyOf: [
        { 'workout.exercises': containing({ exerciseId }) },
        { 'workout.exercises': containing({ supersetExercises: [{ supersetExerciseId: exerciseId }] }) },
      ],
    }, ['type', 'title', 'date', elements('workout.exercises', doing(exerciseId)), 'workout.resultGeneral.rpe'])

    return events.toSorted((a, b) => b.date.localeCompare(a.date)).flatMap((event) => {
      if (event.type !== 'workout') return []
      const done = event.workout.exercises.flatMap(exercisesOf).filter((each) => each.exerciseId === exerciseId)
      return done.map(({ sets, target, rest, notes, result }): ExerciseHistoryEntry => ({
        calEventId: event._id,
        calEventDate: event.date,
        calEventTitle: event.title,
        calEventsResult: { rpe: event.workout.resultGeneral?.rpe },
        exerciseSets: sets,
        exerciseTarget: target,
        exerciseRest: rest,
        exerciseNotes: notes,
        exerciseResult: result ?? { sets: [] },
      }))
    })
  }, { unordered: true, fleeting: true }),
}
