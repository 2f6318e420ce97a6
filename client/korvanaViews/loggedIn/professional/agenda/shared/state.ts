import { declareState, temporary } from '@/client/platform/state'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'

/** What the trainer's agenda hands to its dialogs, and other screens to it. */
export const agendaState = declareState({
  /** The day whose items are listed, and on which a new one is proposed. */
  'selected-date': temporary<Instant>(),
  /** The item that is shown in detail. */
  'selectedEventPtId': temporary<string>(),
  'selectedEventPtType': temporary<'liveSession' | 'calEventProf'>(),
  /** The editor of own events opens on that item. */
  'editCalEventProf': temporary<boolean>(),
  /** The session that the page of live sessions opens on. */
  'selectedFutureSession': temporary<LiveSession>(),
  /** The editor of sessions opens on that session. */
  'editLiveSession': temporary<boolean>(),
})
