import { declareState, temporary } from '@/client/platform/state'
import type { ClientForm } from '@/collections/forms'
import type { LiveSession } from '@/collections/sessions'
import type { RouteName } from '@/imports/startup/client/routes'

/** What the client's agenda hands to the screen that it opens. The ids are of calendar events; empty is none. */
export const traineeState = declareState({
  'cal-workout-id': temporary<string>(),
  /** The completed workout whose summary is shown. */
  'calEventIdForWorkoutView': temporary<string>(),
  'calEventLiveSession': temporary<LiveSession>(),
  /** The session was chosen in the booking list, not in the agenda. */
  'bookingLiveSession': temporary<boolean>(),
  /** Where the gallery of photos leads back to. */
  'back-url-images': temporary<RouteName>(),
  /** The questionnaire to answer, whole. */
  'form-id': temporary<ClientForm>(),
})
