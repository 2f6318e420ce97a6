import { type KnownWorkout, withWords } from '@/both/planning/results'
import { changesOf, isSame } from '@/both/platform/edits'
import { withIds, withLogged } from '@/both/training/logged'
import { noTime } from '@/client/korvanaViews/common/results/results'
import { userId } from '@/client/platform/accounts/accounts'
import { sentFrom } from '@/client/platform/connection/outbox'
import { draftKey, draftsOf, dropDraft, isOnDevice, keepDraft, keptDraft } from '@/client/platform/drafts/kept'
import type { ResultGeneral, WorkoutEvent } from '@/collections/calEvents'
import { type Instant, now } from '@/collections/types'
import type { WorkoutItem } from '@/collections/workouts'
import { elapsedSince, withAllSets } from '../logging'

/** What is logged of a workout stays on the device until the server has taken it, one copy for each event. */
interface WorkingCopy {
  /**
   * As it was when something was last logged: one that the trainer removes while it is being done can still be
   * finished, and what differs from it is what was logged here.
   */
  event: WorkoutEvent
  /** Correcting a completed workout is not timed. */
  startDate?: Instant
  /** The day on which it stood then: the trainer may move it while it is being done. */
  day?: Instant
  /** The items of which something was logged, and no others: the plan is the event's, which the trainer may correct. */
  logged: WorkoutItem[]
  /**
   * What was changed of the event's own and stands unsent in the dialog at the workout's end. Its time holds until the
   * client goes on training.
   */
  lastWords?: Partial<ResultGeneral>
}

const keyOf = (eventId: string) => draftKey(userId.value, `workout ${eventId}`)

export const workingCopy = (eventId: string): WorkingCopy | undefined =>
  keptDraft(keyOf(eventId))?.value as WorkingCopy | undefined

/** Whether what was logged outlasts the page. */
export const isSafe = (eventId: string): boolean => isOnDevice(keyOf(eventId))

/** The photo that is chosen at its end, kept apart: the copy is written anew with every letter. */
const photoKeyOf = (eventId: string) => draftKey(userId.value, `photo of workout ${eventId}`)
export const keepPhoto = (eventId: string, photo?: File): void =>
  (photo ? keepDraft(photoKeyOf(eventId), { value: photo }) : dropDraft(photoKeyOf(eventId)))

/** A device that refuses files may have kept the shell of one. */
export function keptPhoto(eventId: string): File | undefined {
  const photo = keptDraft(photoKeyOf(eventId))?.value
  return photo instanceof File ? photo : undefined
}

export function dropWorkingCopy(eventId: string): void {
  dropDraft(keyOf(eventId))
  dropDraft(photoKeyOf(eventId))
}

/** The agenda's row brings an empty result for a workout that has none. */
export function wordsOf({ workout }: WorkoutEvent): ResultGeneral {
  const { rpe, comments, time }: Partial<ResultGeneral> = workout.resultGeneral ?? {}
  return { rpe, comments: comments ?? '', time: time ?? noTime }
}

/** The time of a workout that is being done runs by itself. */
function areReworded({ event, lastWords }: WorkingCopy): boolean {
  const { rpe, comments, time } = wordsOf(event)
  const { rpe: nextRpe = rpe, comments: nextComments = comments, time: nextTime = time } = lastWords ?? {}
  return nextRpe !== rpe || nextComments !== comments || (event.completed && !isSame(nextTime, time))
}

/** Whether something would be lost with it. */
const isBegun = (copy: WorkingCopy): boolean =>
  copy.logged.length > 0 || areReworded(copy) || !!keptPhoto(copy.event._id)

const draftOf = (copy: WorkingCopy) => ({ value: copy, what: isBegun(copy) ? 'tu entrenamiento' : undefined })
const keep = (copy: WorkingCopy) => keepDraft(keyOf(copy.event._id), draftOf(copy))

/** Whether something was logged here that the server does not have. */
export function isUnsaved(eventId: string): boolean {
  const copy = workingCopy(eventId)
  return !!copy && isBegun(copy)
}

/** When a workout was begun that has not been ended: who logs nothing trains all the same. */
export const startOf = (eventId: string): Instant | undefined => workingCopy(eventId)?.startDate

/**
 * The events of all workouts of which something was logged on this device, on the days on which they stood then: they
 * can be finished even if a trainer removes them.
 */
export const begunWorkouts = (): WorkoutEvent[] =>
  draftsOf(userId.value ?? '')
    .filter(([key]) => key.startsWith(keyOf('')))
    .map(([, { value }]) => value as WorkingCopy)
    .map(({ event, day = event.date }) => ({ ...event, date: day }))
    .filter(({ _id }) => startOf(_id) && isUnsaved(_id))

/** The event as it is now, with what was logged of it here. */
export function itemsOf(event: WorkoutEvent): WorkoutItem[] {
  const copy = workingCopy(event._id)
  return withAllSets(withLogged(withIds(event.workout.exercises), copy?.logged ?? [], copy?.event.workout.exercises))
}

/** What was said at its end, put together with what another device has saved meanwhile. */
function lastWordsOf(event: WorkoutEvent): ResultGeneral {
  const copy = workingCopy(event._id)
  const known = wordsOf(copy?.event ?? event)
  return withWords(wordsOf(event), { ...known, ...copy?.lastWords }, known)
}

/** The event as it is now, and what of the given items and words differs from it. */
function loggedIn(
  event: WorkoutEvent, items = itemsOf(event), words = lastWordsOf(event),
): Pick<WorkingCopy, 'event' | 'logged' | 'lastWords'> {
  const stored = withAllSets(withIds(event.workout.exercises))
  const logged = items.filter((item) => !stored.some((each) => isSame(each, item)))
  return { event, logged, lastWords: changesOf(words, wordsOf(event)) }
}

/** Going on with an interrupted workout keeps its sets and its first start. */
export function beginLogging(event: WorkoutEvent): void {
  goOnTraining(event._id)
  const begun = event.completed ? undefined : { startDate: now(), day: event.date }
  keep({ ...begun, ...workingCopy(event._id), ...loggedIn(event) })
}

/** A copy that has been dropped is not brought back by a late keystroke. */
export function saveProgressWorkout(event: WorkoutEvent, change: (items: WorkoutItem[]) => WorkoutItem[]): void {
  goOnTraining(event._id)
  const copy = workingCopy(event._id)
  if (copy) keep({ ...copy, ...loggedIn(event, change(itemsOf(event))) })
}

/** Correcting a completed workout is not timed, so what was typed there stays. */
export function goOnTraining(eventId: string): void {
  const copy = workingCopy(eventId)
  if (!copy?.lastWords?.time || copy.event.completed) return
  const lastWords = { ...copy.lastWords }
  delete lastWords.time
  keep({ ...copy, lastWords })
}

/** What the dialog at its end is filled with, and what of that is the event's own. The clock runs on. */
export function beginLastWords(event: WorkoutEvent): { begun: ResultGeneral; words: ResultGeneral } {
  const copy = workingCopy(event._id)
  const words = lastWordsOf(event)
  if (copy) keep({ ...copy, ...loggedIn(event) })
  if (copy?.startDate && !event.completed && !copy.lastWords?.time) words.time = elapsedSince(copy.startDate)
  return { begun: wordsOf(event), words }
}

export function keepLastWords(eventId: string, lastWords: WorkingCopy['lastWords']): void {
  const copy = workingCopy(eventId)
  if (copy) keep({ ...copy, lastWords })
}

/** From the press on it lies in the call, which the device keeps by itself. What is refused is a working copy again. */
export async function sendOff<Answer>(
  event: WorkoutEvent,
  lastWords: ResultGeneral,
  /** What the last words began with. */
  resultGeneral: ResultGeneral,
  send: (items: WorkoutItem[], known: KnownWorkout) => Promise<Answer>,
): Promise<Answer> {
  const items = itemsOf(event)
  const words = withWords(wordsOf(event), lastWords, resultGeneral)
  const copy = { ...workingCopy(event._id), ...loggedIn(event, items, words) }
  const known = { exercises: event.workout.exercises, resultGeneral, date: copy.day }
  const from = { draft: keyOf(event._id), ...draftOf(copy) }
  try {
    return await sentFrom(from, () => send(items, known), () => dropWorkingCopy(event._id))
  } catch (error) {
    if (!workingCopy(event._id)) keep(copy)
    throw error
  }
}
