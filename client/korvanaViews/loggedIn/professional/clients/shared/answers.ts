import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { ClientForm } from '@/collections/forms'
import { clientsState } from '../state'

/** Shows a form that the client of the open file has answered. The page must contain `viewInitialFormModal`. */
export function showAnswers(form: 'initialForm' | ClientForm): void {
  clientsState['form-info'] = form
  void openDialog('viewInitialFormModal')
}
