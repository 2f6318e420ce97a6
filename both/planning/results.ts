import type { CalEvent, ResultCardio, ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import type { WorkoutItem } from '@/collections/workouts'
import { changesOf } from '../platform/edits'
import { isDone, isWork, workoutCompliance } from '../training/items'
import { withLogged } from '../training/logged'

/** A workout as a page had it when something was logged there. */
export interface KnownWorkout {
  exercises: WorkoutItem[]
  resultGeneral: ResultGeneral
  /** On which day it stood when it was begun. */
  date?: Instant
}

interface Words {
  comments: string
  rpe?: string
}

/**
 * What is stored by now with what differs from `known`, which this was begun with. A comment that has been written on
 * another device meanwhile is not replaced: both stand there.
 */
export function withWords<Result extends Words>(stored: Partial<Result> = {}, own: Result, known: Result): Result {
  const comments = bothOf(stored.comments, own.comments, known.comments)
  return { ...own, ...stored, ...changesOf(own, known), comments }
}

function bothOf(stored = '', own: string, known: string): string {
  if (stored === known || own.includes(stored)) return own
  return own === known || stored.includes(own) ? stored : `${stored}\n${own}`
}

/**
 * What a client logs of a workout goes into the plan as it stands at this moment: the trainer may have corrected it
 * while it was being done, and another device logged more of it. Without a new photo the stored one stays.
 */
export function logWorkout(
  event: WorkoutEvent, at: Instant, items: WorkoutItem[], general: ResultGeneral, photos: string[],
  known?: KnownWorkout,
): void {
  const { workout } = event
  // A page may have no more of the event than its row in the agenda.
  const exercises = withLogged(workout.exercises ?? items, items, known?.exercises).map((item): WorkoutItem =>
    isWork(item) && isDone(item) ? { ...item, status: 'completed' } : item)
  const words = known ? withWords(workout.resultGeneral, general, known.resultGeneral) : general
  workout.exercises = exercises
  workout.resultGeneral = { ...words, compliance: workoutCompliance(exercises) }
  event.commented = workout.resultGeneral.comments !== ''
  if (photos.length) workout.images = photos
  // The trainer has moved it ahead while it was being done: nobody has trained on a day that is to come.
  if (known?.date && known.date < event.date && event.date > at) event.date = known.date
}

/** `known` is what its form was filled with: what was left alone stays as another device has logged it since. */
export function logCardio(
  event: Extract<CalEvent, { resultCardio?: ResultCardio }>, result: ResultCardio, known?: ResultCardio,
): void {
  const stored = event.resultCardio
  event.resultCardio = !known || !stored ? result : {
    ...withWords(stored, result, known),
    target: { ...stored.target, ...changesOf(result.target, known.target) },
  }
}
