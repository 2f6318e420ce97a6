import { attempt } from '@/client/korvanaViews/common/screen/attempt'
import { busyAsk } from '@/client/platform/connection/calls'
import { confirm } from '@/client/platform/dialogs/alerts'

/**
 * Takes an email back from an account that somebody else has opened with it, and returns whether it is free now. The
 * `proof` that the caller reads this email's mailbox comes from a mail, such as an invitation. Without one, such a mail
 * is sent.
 */
export async function reclaimEmail(email: string, proof?: string): Promise<boolean> {
  if (!proof) {
    await attempt(busyAsk('sendConfirmation', email), { title: 'Email enviado', text: 'Mira tu correo' })
    return false
  }
  if (!await confirmTakeover()) return false
  const success = { title: 'Tu email vuelve a ser tuyo', text: 'Ya puedes continuar' }
  return attempt(busyAsk('disownEmail', email, proof), success)
}

/** Asks before an account loses its email: users who have opened that account themselves could not sign in again. */
export const confirmTakeover = (): Promise<boolean> => confirm({
  text: 'La cuenta que ya tiene tu email lo perderá, y nadie podrá entrar en ella.',
  confirmText: 'No es mía: quitarle mi email',
  danger: true,
})
