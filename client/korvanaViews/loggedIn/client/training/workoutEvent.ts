import { wholeEvent } from '@/client/korvanaViews/common/calendar/wholeEvent'
import { CalEvents } from '@/client/platform/collections'
import type { WorkoutEvent } from '@/collections/calEvents'
import { workingCopy } from './shared/workingCopy'

/** Returns the event of a workout, once the page has more of it than its row in the agenda. */
export const workoutEvent = (eventId = ''): WorkoutEvent | undefined =>
  (CalEvents.get(eventId) ? wholeEvent(eventId, 'workout') : workingCopy(eventId)?.event)
