import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { LiveSession } from '@/collections/sessions'
import { agendaState } from './state'

export function editSession(session: LiveSession): Promise<void> {
  agendaState.selectedFutureSession = session
  agendaState.editLiveSession = true
  return openDialog('newSessionModalId')
}
