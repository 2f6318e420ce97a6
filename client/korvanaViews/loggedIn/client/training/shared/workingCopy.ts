import { shallowReactive } from 'vue'
import { declareState, inAllTabs } from '@/client/platform/state'
import type { ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import { type Instant, now } from '@/collections/types'
import type { WorkoutItem } from '@/collections/workouts'

type LastWords = Pick<ResultGeneral, 'rpe' | 'comments'>

/**
 * What is logged of a workout stays on the device until the server has taken it, one copy for each event. Not even a
 * login that runs out takes it away.
 */
const kept = declareState({
  'cal-workout-exercises-*': inAllTabs<WorkoutItem[]>('device'),
  'autosaveWorkout-*': inAllTabs<{ startDate: Instant; lastWords?: LastWords }>('device'),
})

/** One that the trainer removes while it is being done can still be finished. */
const begun = shallowReactive(new Map<string, WorkoutEvent>())
export const begunWorkout = (eventId: string): WorkoutEvent | undefined => begun.get(eventId)

/** When the workout was first begun on this device. */
export const startOf = (eventId: string): Instant | undefined => kept[`autosaveWorkout-${eventId}`]?.startDate

/** Until somebody begins to log, they are the event's own. */
export const itemsOf = ({ _id, workout }: WorkoutEvent): WorkoutItem[] =>
  kept[`cal-workout-exercises-${_id}`] ?? workout.exercises

export const isBegun = (eventId: string): boolean => !!kept[`cal-workout-exercises-${eventId}`]

/** Going on with an interrupted workout keeps its sets and its first start; correcting a completed one is not timed. */
export function beginLogging(event: WorkoutEvent): void {
  kept[`cal-workout-exercises-${event._id}`] = itemsOf(event)
  if (event.completed) return
  kept[`autosaveWorkout-${event._id}`] ??= { startDate: now() }
  begun.set(event._id, event)
}

/** A copy that has been dropped is not brought back by a late keystroke. */
export function saveProgressWorkout(eventId: string, change: (items: WorkoutItem[]) => WorkoutItem[]): void {
  const items = kept[`cal-workout-exercises-${eventId}`]
  if (items) kept[`cal-workout-exercises-${eventId}`] = change(items)
}

/** What stands unsent in the dialog at the workout's end. */
export const lastWordsOf = (eventId: string): LastWords | undefined => kept[`autosaveWorkout-${eventId}`]?.lastWords

export function keepLastWords(eventId: string, lastWords: LastWords | undefined): void {
  const start = kept[`autosaveWorkout-${eventId}`]
  if (start) kept[`autosaveWorkout-${eventId}`] = { ...start, lastWords }
}

/** Once it is sent, the copy stands in the call. Gives the way back, for one that is refused. */
export function handOver(eventId: string): () => void {
  const items = kept[`cal-workout-exercises-${eventId}`]
  const start = kept[`autosaveWorkout-${eventId}`]
  dropWorkingCopy(eventId)
  return () => {
    kept[`cal-workout-exercises-${eventId}`] ??= items
    kept[`autosaveWorkout-${eventId}`] ??= start
  }
}

export function dropWorkingCopy(eventId: string): void {
  kept[`cal-workout-exercises-${eventId}`] = undefined
  kept[`autosaveWorkout-${eventId}`] = undefined
  begun.delete(eventId)
}
