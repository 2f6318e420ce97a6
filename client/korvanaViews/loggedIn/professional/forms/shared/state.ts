import { declareState, temporary } from '@/client/platform/state'
import type { FormTemplate } from '@/collections/forms'

/** The form that its dialog shows. */
export const formsState = declareState({
  selectedForm: temporary<FormTemplate>(),
  readOnlyForm: temporary<boolean>(),
})
