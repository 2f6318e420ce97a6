import { declareState, temporary } from '@/client/platform/state'
import type { FormTemplate } from '@/collections/forms'

/** The form template in `viewFormsModal`. */
export const formsState = declareState({
  selectedForm: temporary<FormTemplate>(),
  /** True to edit the stored template. Otherwise the library's dialog creates a new one. */
  isEdit: temporary<boolean>(),
  readOnlyForm: temporary<boolean>(),
})
