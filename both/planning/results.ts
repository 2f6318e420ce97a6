import type { CalEvent, ResultCardio, ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import type { WorkoutItem } from '@/collections/workouts'
import { changesOf } from '../platform/edits'
import { isDone, isWork, workoutCompliance } from '../training/items'
import { withLogged } from '../training/logged'

/** A workout as the page had it when the client began to log. */
export interface KnownWorkout {
  exercises: WorkoutItem[]
  resultGeneral: ResultGeneral
  /** The day for which the workout was planned at that time. */
  date?: Instant
}

/** What a client says about a task after doing it. */
interface Words {
  comments: string
  rpe?: string
}

/**
 * Merges a new result into the stored one. `known` is the result with which the form was opened: only the fields that
 * differ from it are written. A comment that another device has saved since is not replaced, and both are kept.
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
 * Writes what a client has logged into the plan as it is now: the trainer may have changed it during the workout, and
 * another device may have logged more. Without a new photo the stored ones stay.
 */
export function logWorkout(
  event: WorkoutEvent, at: Instant, items: WorkoutItem[], general: ResultGeneral, photos: string[],
  known?: KnownWorkout,
): void {
  const { workout } = event
  // A page may have only the event's row from the agenda, without exercises.
  const exercises = withLogged(workout.exercises ?? items, items, known?.exercises).map((item): WorkoutItem =>
    isWork(item) && isDone(item) ? { ...item, status: 'completed' } : item)
  const words = known ? withWords(workout.resultGeneral, general, known.resultGeneral) : general
  workout.exercises = exercises
  workout.resultGeneral = { ...words, compliance: workoutCompliance(exercises) }
  event.commented = workout.resultGeneral.comments !== ''
  if (photos.length) workout.images = photos
  // Undoes the trainer's move to a future day during the workout: nobody can have trained on that day yet.
  if (known?.date && known.date < event.date && event.date > at) event.date = known.date
}

/** Writes a result. Fields unchanged since the form was opened (`known`) keep what another device has logged. */
export function logCardio(
  event: Extract<CalEvent, { resultCardio?: ResultCardio }>, result: ResultCardio, known?: ResultCardio,
): void {
  const stored = event.resultCardio
  event.resultCardio = !known || !stored ? result : {
    ...withWords(stored, result, known),
    target: { ...stored.target, ...changesOf(result.target, known.target) },
  }
}
