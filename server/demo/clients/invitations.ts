import type { New } from '@/both/platform/store'
import type { Guest } from '@/collections/guests'
import { daysFromNow } from '../days'
import { emailOf, trainerEmails } from '../people'

type Invited = [name: string, surname: string, email: string, plan: string | undefined, sent: number, joined?: number]

/** People whom Laura has invited. Without `joined`, the invitation is still open. */
const invited: Invited[] = [
  ['Sara', 'Lozano', 'sara@correo.example', 'invitation', 2],
  ['Hugo', 'Marín', 'hugo@correo.example', 'plan1', 9],
  ['Iván', 'Prieto', emailOf({ name: 'Iván' }), 'plan1', 4, 2],
  ['Nuria', 'Campos', emailOf({ name: 'Nuria' }), 'invitation', 21, 20],
  ['Andrés', 'Gil', emailOf({ name: 'Andrés' }), 'invitation', 23, 20],
  ['Marta', 'Ruiz', emailOf({ name: 'Marta' }), 'plan1', 141, 140],
  ['Alba', 'Santos', 'alba@correo.example', undefined, 3],
  ['Diego', 'Soler', trainerEmails.diego, undefined, 201, 200],
]

export const invitationsOf = (professionalId: string): New<Guest>[] =>
  invited.map(([name, surname, email, plan, sent, joined]) => ({
    name: name.toUpperCase(), surname: surname.toUpperCase(), email, professionalId, createdAt: daysFromNow(-sent),
    ...(plan ? { type: 'client', plan } : { type: 'collaborator' }),
    ...(joined !== undefined && { enrolledAt: daysFromNow(-joined) }),
  }))
