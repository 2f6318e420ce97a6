import { userId } from '@/client/platform/accounts/accounts'
import { draftKey, dropDraft, keepDraft, keptDraft } from '@/client/platform/drafts/kept'
import { traineeState } from '../../planning/shared/state'

/** Where a client is in the workout on his screen. Phones end a page in the middle of it: the next one begins there. */
export interface Place {
  eventId: string
  doing: 'reading' | 'logging' | 'finishing'
  /** Its id in the workout. */
  exercise?: string
  set?: number
}

const key = () => draftKey(userId.value, 'place in workout')

/** Who comes back tomorrow is not in the middle of anything. */
const longestAbsence = 3 * 3_600_000

/** By the device's clock, as the drafts: the browser's own leaves out how long the phone has slept. */
const pageBegan = Date.now()

/** What an earlier page has left behind: not this one, nor another tab since. */
export function placeLeft(): Place | undefined {
  const left = keptDraft(key())
  const isFresh = left && left.at < pageBegan && Date.now() - left.at < longestAbsence
  return isFresh ? (left.value as Place) : undefined
}

/** A page that lives is in its workout itself, and holds this until its end. */
const lock = 'place in workout'
let holding: Promise<unknown> | undefined
export const isInOtherTab = async (): Promise<boolean> =>
  !!(await navigator.locks?.query())?.held?.some(({ name }) => name === lock)

/** Nothing, when he leaves the screen himself. */
export function keepPlace(place: Place | undefined): void {
  holding ??= navigator.locks?.request(lock, () => new Promise(() => {}))
  if (place) keepDraft(key(), { value: place })
  else dropDraft(key())
}

/** The workout that the agenda has opened, or that was on the screen when the page ended. */
export const openedWorkout = (): string => (traineeState['cal-workout-id'] ||= placeLeft()?.eventId ?? '')
