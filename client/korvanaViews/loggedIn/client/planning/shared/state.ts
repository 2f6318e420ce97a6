import { declareState, temporary } from '@/client/platform/state'
import type { RouteName } from '@/imports/startup/client/routes'

/** State that the client's agenda passes to the screen that it opens. The ids are of events, and empty means none. */
export const traineeState = declareState({
  'cal-workout-id': temporary<string>(),
  /** The completed workout whose summary is shown. */
  'calEventIdForWorkoutView': temporary<string>(),
  /** The screen to which the photo gallery leads back. */
  'back-url-images': temporary<RouteName>(),
})
