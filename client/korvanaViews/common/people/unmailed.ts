import { fullName } from '@/client/platform/accounts/people'
import { Clients } from '@/client/platform/collections'
import { toast } from '@/client/platform/dialogs/toasts'
import { showLink } from '../outside/copyLink'

/** Tells a trainer which of these clients get no mail about what he has just done, since nobody knows their address. */
export function tellUnmailed(clientIds: readonly string[]): void {
  const names = Clients.find(({ _id, personalData }) => clientIds.includes(_id) && !!personalData.isEmailUnconfirmed)
    .map(fullName)
  if (!names.length) return
  const who = new Intl.ListFormat('es').format(names)
  toast(`Sin correo para ${who}: falta confirmar su email. En la app sí lo verá.`)
}

/** An invitation for which no mail has gone: its link has to be handed on. */
export const showUnmailedInvitation = (url: string): Promise<void> => showLink(url, {
  title: 'Comparte la invitación',
  icon: 'info',
  text: 'Esta persona ya ha recibido muchas invitaciones por correo, así que no le hemos mandado otra. '
    + 'Compártele directamente este link para que se registre:',
})
