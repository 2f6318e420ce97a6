import { declareState, temporary } from '@/client/platform/state'
import type { Instant } from '@/collections/types'

/** State that a client's calendar shares with its dialogs. */
export const planningState = declareState({
  /** Midnight at the start of the day whose events are listed, or for which a task is planned. */
  'selected-date': temporary<Instant>(),
  'selectedEventId': temporary<string>(),
})
