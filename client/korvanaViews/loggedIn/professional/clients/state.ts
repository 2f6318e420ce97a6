import type { ClientRow } from '@/both/clients/rows'
import { declareState, temporary } from '@/client/platform/state'
import type { SessionVoucher } from '@/collections/clients'
import type { ClientForm } from '@/collections/forms'

/** State that the client list and the client's file share with their dialogs. */
export const clientsState = declareState({
  'select-collaborator': temporary<string>(),
  'clients-to-tag': temporary<string[]>(),
  'clients-to-assign': temporary<string[]>(),
  'clientsWithoutPlanification': temporary<ClientRow[]>(),
  'originForTags': temporary<'active' | 'assignation'>(),
  'form-info': temporary<'initialForm' | ClientForm>(),
  'edit-voucher': temporary<SessionVoucher>(),
  'sessionVoucher': temporary<SessionVoucher>(),
})
