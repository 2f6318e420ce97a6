import { CalEvents } from '@/client/platform/collections'
import type { WorkoutEvent } from '@/collections/calEvents'

/** The event of a workout, once the page has more of it than its row in the agenda. */
export function wholeEvent(eventId: string | undefined): WorkoutEvent | undefined {
  const event = CalEvents.get(eventId)
  return event?.type === 'workout' && event.workout?.exercises ? event : undefined
}
