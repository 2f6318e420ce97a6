import { CalEvents } from '@/client/platform/collections'
import type { WorkoutEvent } from '@/collections/calEvents'
import { workingCopy } from './shared/workingCopy'

/** The event of a workout, once the page has more of it than its row in the agenda. */
export function wholeEvent(eventId = ''): WorkoutEvent | undefined {
  const event = CalEvents.get(eventId)
  if (!event) return workingCopy(eventId)?.event
  return event.type === 'workout' && event.workout?.exercises ? event : undefined
}
