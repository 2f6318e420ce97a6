import { call } from '@/client/platform/connection/calls'
import { alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'

const question = {
  text: 'El bono se eliminará por completo',
  cancelText: 'No, atras',
  confirmText: 'Si, eliminar',
  danger: true,
}

/** Deletes a client's voucher after a confirmation. */
export async function removeVoucher(clientId: string, voucherId: string): Promise<void> {
  if (!await confirmWhile(question, () => call('removeSessionVoucherToClient', clientId, voucherId))) return
  await alertTimed({ title: '¡Correcto!', text: 'Bono eliminado con éxito' })
}
