import { declareState, temporary } from '@/client/platform/state'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'

/** State that the trainer's agenda shares with its dialogs and with other screens. */
export const agendaState = declareState({
  /** The day whose items are listed, and the initial date of a new one. */
  'selected-date': temporary<Instant>(),
  /** The id of the item that is open. */
  'selectedEventPtId': temporary<string>(),
  'selectedEventPtType': temporary<'liveSession' | 'calEventProf'>(),
  /** True to edit the item in `selectedEventPtId`, and false for a new event. */
  'editCalEventProf': temporary<boolean>(),
  /** The session that is selected on the screen of live sessions. */
  'selectedFutureSession': temporary<LiveSession>(),
  /** True to edit the session in `selectedFutureSession`, and false for a new one. */
  'editLiveSession': temporary<boolean>(),
})
