import { attempt } from '@/client/korvanaViews/common/screen/attempt'
import { busyAsk } from '@/client/platform/connection/calls'
import { confirm } from '@/client/platform/dialogs/alerts'

/**
 * Takes an address back from whoever else has signed up with it, and tells whether it is free now. Only its owner reads
 * the mail that does so: the one with an invitation, whose proof is given, or another that is sent.
 */
export async function reclaimEmail(email: string, proof?: string): Promise<boolean> {
  if (!proof) {
    await attempt(busyAsk('sendConfirmation', email), { title: 'Email enviado', text: 'Mira tu correo' })
    return false
  }
  if (!await isOfSomebodyElse()) return false
  const success = { title: 'Tu email vuelve a ser tuyo', text: 'Ya puedes continuar' }
  return attempt(busyAsk('disownEmail', email, proof), success)
}

/** Asked before an account loses its address, since whoever has opened it himself would not get in again. */
export const isOfSomebodyElse = (): Promise<boolean> => confirm({
  text: 'La cuenta que ya tiene tu email lo perderá, y nadie podrá entrar en ella.',
  confirmText: 'No es mía: quitarle mi email',
  danger: true,
})
