import type { ClientRow } from '@/both/clients/rows'
import { fullName } from '@/client/platform/accounts/people'
import { Clients } from '@/client/platform/collections'
import type { LiveSession } from '@/collections/sessions'

/** Returns those of the clients whom this trainer can see. A collaborator only sees his own. */
export const knownClients = (ids: readonly string[]): ClientRow[] => ids.flatMap((id) => Clients.get(id) ?? [])

/** Returns a text that counts the participants whom this trainer cannot see, or the session would look empty. */
export function othersText(ids: readonly string[]): string {
  const others = ids.length - knownClients(ids).length
  return others ? `Participantes que no tienes asignados: ${others}` : ''
}

/** Returns the name of the only participant, or the number of participants. */
export const stringCountClients = ({ participants }: LiveSession): string =>
  (participants.length > 1 ? `${participants.length} invitados` : knownClients(participants).map(fullName).join())

export const placesOf = ({ limit }: Pick<LiveSession, 'limit'>): string =>
  (Number(limit) > 0 ? `Límite ${limit} plazas` : 'Sin límite de plazas')
