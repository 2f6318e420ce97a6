import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { ClientForm } from '@/collections/forms'
import { clientsState } from '../state'

/** Shows what the client of the open file answered, on a page that holds `viewInitialFormModal`. */
export function showAnswers(form: 'initialForm' | ClientForm): void {
  clientsState['form-info'] = form
  void openDialog('viewInitialFormModal')
}
