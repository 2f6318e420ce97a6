import { declareState, temporary } from '@/client/platform/state'
import type { FormTemplate } from '@/collections/forms'

/** The form that its dialog shows. */
export const formsState = declareState({
  selectedForm: temporary<FormTemplate>(),
  /** A stored template is being changed; without it, and outside a client's file, a new one is written. */
  isEdit: temporary<boolean>(),
  readOnlyForm: temporary<boolean>(),
})
