import { declareState, temporary } from '@/client/platform/state'
import type { LiveSession } from '@/collections/sessions'

/** What other screens hand to the trainer's agenda. */
export const agendaState = declareState({
  /** The session that the page of live sessions opens on. */
  selectedFutureSession: temporary<LiveSession>(),
})
