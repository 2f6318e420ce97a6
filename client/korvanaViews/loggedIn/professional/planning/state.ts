import { declareState, temporary } from '@/client/platform/state'
import type { Instant } from '@/collections/types'

/** What a client's calendar hands to its dialogs. */
export const planningState = declareState({
  /** The midnight of the day whose events are listed, or for which a task is being planned. */
  'selected-date': temporary<Instant>(),
  'selectedEventId': temporary<string>(),
})
