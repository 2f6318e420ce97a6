import { userId } from '@/client/platform/accounts/accounts'
import { draftKey, dropDraft, keepDraft, keptDraft } from '@/client/platform/drafts/kept'
import { traineeState } from '../../planning/shared/state'

/** A client's place in a workout. Phones close a page in the middle of one, and the next page begins at that place. */
export interface Place {
  eventId: string
  doing: 'reading' | 'logging' | 'finishing'
  /** The exercise's id in the workout. */
  exercise?: string
  set?: number
}

const key = () => draftKey(userId.value, 'place in workout')

/** Milliseconds. A client who comes back later than this is not in the middle of a workout any more. */
const longestAbsence = 3 * 3_600_000

/** By the device's clock, like the drafts: the browser's own clock leaves out how long the phone has slept. */
const pageBegan = Date.now()

/** Returns the place that an earlier page has left behind, and none that this page or another tab has stored since. */
export function placeLeft(): Place | undefined {
  const left = keptDraft(key())
  const isFresh = left && left.at < pageBegan && Date.now() - left.at < longestAbsence
  return isFresh ? (left.value as Place) : undefined
}

/** The lock that a page holds from its first workout until it is closed, so that other tabs know of it. */
const lock = 'place in workout'
let holding: Promise<unknown> | undefined
export const isInOtherTab = async (): Promise<boolean> =>
  !!(await navigator.locks?.query())?.held?.some(({ name }) => name === lock)

/** Stores the place, or deletes it when the client leaves the screen himself. */
export function keepPlace(place: Place | undefined): void {
  holding ??= navigator.locks?.request(lock, () => new Promise(() => {}))
  if (place) keepDraft(key(), { value: place })
  else dropDraft(key())
}

/** Returns the id of the workout that the agenda has opened, or that was on screen when the last page was closed. */
export const openedWorkout = (): string => (traineeState['cal-workout-id'] ||= placeLeft()?.eventId ?? '')
