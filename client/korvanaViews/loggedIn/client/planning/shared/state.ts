import { declareState, temporary } from '@/client/platform/state'
import type { RouteName } from '@/imports/startup/client/routes'

/** What the client's agenda hands to the screen that it opens. The ids are of calendar events; empty is none. */
export const traineeState = declareState({
  'cal-workout-id': temporary<string>(),
  /** The completed workout whose summary is shown. */
  'calEventIdForWorkoutView': temporary<string>(),
  /** Where the gallery of photos leads back to. */
  'back-url-images': temporary<RouteName>(),
})
