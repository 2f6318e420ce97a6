import { fullName, ownClient } from '@/client/platform/accounts/people'
import { Clients } from '@/client/platform/collections'
import { toast } from '@/client/platform/dialogs/toasts'
import { showLink } from '../outside/copyLink'

type People = Parameters<typeof fullName>[0][]

/** Returns "Ana Gil y Luis Paz", or for more than three people "Ana Gil, Luis Paz y 43 más". */
export function namesOf(people: People): string {
  const names = people.map(fullName)
  if (names.length > 3) names.splice(2, Infinity, `${names.length - 2} más`)
  return new Intl.ListFormat('es').format(names)
}

/** Tells a trainer that these people get no mail about the last action, since their emails are not confirmed. */
export function tellWithoutMail(people: People): void {
  const see = people.length > 1 ? 'verán' : 'verá'
  toast(`Sin correo para ${namesOf(people)}: falta confirmar su email. En la app sí lo ${see}.`)
}

const unconfirmed = (clientIds: readonly string[]) =>
  Clients.find(({ _id, personalData }) => clientIds.includes(_id) && !!personalData.isEmailUnconfirmed)

/** Tells a trainer which of these clients get no mail. */
export function tellUnmailed(clientIds: readonly string[]): void {
  const clients = unconfirmed(clientIds)
  if (clients.length) tellWithoutMail(clients)
}

/** Returns why a client cannot get a mail that he or his trainer has asked for, or nothing if he can. */
export function whyUnmailed(clientId: string): string | undefined {
  if (!unconfirmed([clientId]).length) return undefined
  return ownClient.value
    ? 'Aún no recibes correos: confirma antes tu email, en tu perfil.'
    : 'Este cliente aún no ha confirmado su email, así que no recibe correos. En la app sí lo ve todo.'
}

/** Shows the link of an invitation that was not mailed, so that the trainer can share it. */
export const showUnmailedInvitation = (url: string): Promise<void> => showLink(url, {
  title: 'Comparte la invitación',
  icon: 'info',
  text: 'Esta persona ya ha recibido muchas invitaciones por correo, así que no le hemos mandado otra. '
    + 'Compártele directamente este link para que se registre:',
})
