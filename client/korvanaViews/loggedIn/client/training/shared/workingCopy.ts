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

/** A client's logged results of a workout, one copy for each event. Stored on the device until the server has them. */
interface WorkingCopy {
  /**
   * The event as it was when something was last logged. A workout that the trainer deletes meanwhile can still be
   * finished, and results that differ from this event's were logged here.
   */
  event: WorkoutEvent
  /** The start of the workout. Missing for corrections of a completed one, which are not timed. */
  startDate?: Instant
  /** The event's day at that time: the trainer may move the workout while it is being done. */
  day?: Instant
  /** Only the items with logged results. The plan is the event's, which the trainer may correct. */
  logged: WorkoutItem[]
  /** Unsent changes of effort, comments and time at the workout's end. The time is valid until he goes on training. */
  lastWords?: Partial<ResultGeneral>
}

const keyOf = (eventId: string) => draftKey(userId.value, `workout ${eventId}`)

export const workingCopy = (eventId: string): WorkingCopy | undefined =>
  keptDraft(keyOf(eventId))?.value as WorkingCopy | undefined

/** True if the logged results are stored on the device, and so outlast the page. */
export const isSafe = (eventId: string): boolean => isOnDevice(keyOf(eventId))

/** Returns the key of the photo at the workout's end. Stored apart, since each keystroke writes the copy again. */
const photoKeyOf = (eventId: string) => draftKey(userId.value, `photo of workout ${eventId}`)
export const keepPhoto = (eventId: string, photo?: File): void =>
  (photo ? keepDraft(photoKeyOf(eventId), { value: photo }) : dropDraft(photoKeyOf(eventId)))

/** Returns the stored photo. A device that cannot store files may have kept an empty object instead. */
export function keptPhoto(eventId: string): File | undefined {
  const photo = keptDraft(photoKeyOf(eventId))?.value
  return photo instanceof File ? photo : undefined
}

export function dropWorkingCopy(eventId: string): void {
  dropDraft(keyOf(eventId))
  dropDraft(photoKeyOf(eventId))
}

/** Returns effort, comments and time. The agenda's row has an empty result for a workout without one. */
export function wordsOf({ workout }: WorkoutEvent): ResultGeneral {
  const { rpe, comments, time }: Partial<ResultGeneral> = workout.resultGeneral ?? {}
  return { rpe, comments: comments ?? '', time: time ?? noTime }
}

/** True if effort, comments or time were changed. In a running workout the time does not count: it runs by itself. */
function areReworded({ event, lastWords }: WorkingCopy): boolean {
  const { rpe, comments, time } = wordsOf(event)
  const { rpe: nextRpe = rpe, comments: nextComments = comments, time: nextTime = time } = lastWords ?? {}
  return nextRpe !== rpe || nextComments !== comments || (event.completed && !isSame(nextTime, time))
}

/** True if something would be lost with the copy. */
const isBegun = (copy: WorkingCopy): boolean =>
  copy.logged.length > 0 || areReworded(copy) || !!keptPhoto(copy.event._id)

const draftOf = (copy: WorkingCopy) => ({ value: copy, what: isBegun(copy) ? 'tu entrenamiento' : undefined })
const keep = (copy: WorkingCopy) => keepDraft(keyOf(copy.event._id), draftOf(copy))

/** True if something was logged here that the server does not have. */
export function isUnsaved(eventId: string): boolean {
  const copy = workingCopy(eventId)
  return !!copy && isBegun(copy)
}

/** Returns when an unfinished workout was begun, even if nothing is logged yet. */
export const startOf = (eventId: string): Instant | undefined => workingCopy(eventId)?.startDate

/**
 * Returns the events of all unfinished workouts with results on this device, each on the day that it had then. They can
 * be finished even if a trainer deletes them.
 */
export const begunWorkouts = (): WorkoutEvent[] =>
  draftsOf(userId.value ?? '')
    .filter(([key]) => key.startsWith(keyOf('')))
    .map(([, { value }]) => value as WorkingCopy)
    .map(({ event, day = event.date }) => ({ ...event, date: day }))
    .filter(({ _id }) => startOf(_id) && isUnsaved(_id))

/** Returns the event's current items, with what was logged here. */
export function itemsOf(event: WorkoutEvent): WorkoutItem[] {
  const copy = workingCopy(event._id)
  return withAllSets(withLogged(withIds(event.workout.exercises), copy?.logged ?? [], copy?.event.workout.exercises))
}

/** Returns effort, comments and time at the workout's end, merged with what another device has saved meanwhile. */
function lastWordsOf(event: WorkoutEvent): ResultGeneral {
  const copy = workingCopy(event._id)
  const known = wordsOf(copy?.event ?? event)
  return withWords(wordsOf(event), { ...known, ...copy?.lastWords }, known)
}

/** Returns the current event, and how the given items and words differ from it. */
function loggedIn(
  event: WorkoutEvent, items = itemsOf(event), words = lastWordsOf(event),
): Pick<WorkingCopy, 'event' | 'logged' | 'lastWords'> {
  const stored = withAllSets(withIds(event.workout.exercises))
  const logged = items.filter((item) => !stored.some((each) => isSame(each, item)))
  return { event, logged, lastWords: changesOf(words, wordsOf(event)) }
}

/** Begins logging. An interrupted workout keeps its sets and its first start. */
export function beginLogging(event: WorkoutEvent): void {
  goOnTraining(event._id)
  const begun = event.completed ? undefined : { startDate: now(), day: event.date }
  keep({ ...begun, ...workingCopy(event._id), ...loggedIn(event) })
}

/** Stores a change of the items. A late keystroke does not bring back a copy that was deleted. */
export function saveProgressWorkout(event: WorkoutEvent, change: (items: WorkoutItem[]) => WorkoutItem[]): void {
  goOnTraining(event._id)
  const copy = workingCopy(event._id)
  if (copy) keep({ ...copy, ...loggedIn(event, change(itemsOf(event))) })
}

/** Deletes the typed time, since the workout goes on. Corrections of a completed one keep it: they are not timed. */
export function goOnTraining(eventId: string): void {
  const copy = workingCopy(eventId)
  if (!copy?.lastWords?.time || copy.event.completed) return
  const lastWords = { ...copy.lastWords }
  delete lastWords.time
  keep({ ...copy, lastWords })
}

/**
 * Returns the `words` for the dialog at the workout's end, and the event's own, with which it has `begun`. The time of
 * a running workout is the present one, unless another was typed.
 */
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

/**
 * Sends the workout. From now on the pending call holds the results, and the device stores it. If the call is refused,
 * they become a working copy again.
 */
export async function sendWorkout<Answer>(
  event: WorkoutEvent,
  lastWords: ResultGeneral,
  /** The event's values when the dialog was filled. */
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
