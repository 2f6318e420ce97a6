import type { ClientRow } from '@/both/clients/rows'
import { fullName } from '@/client/platform/accounts/people'
import { Clients } from '@/client/platform/collections'
import type { LiveSession } from '@/collections/sessions'

/** Those of these clients whom the trainer knows: a collaborator knows only his own. */
export const knownClients = (ids: readonly string[]): ClientRow[] => ids.flatMap((id) => Clients.get(id) ?? [])

/** Who takes part without being one of them: a session is not empty for that. */
export function othersText(ids: readonly string[]): string {
  const others = ids.length - knownClients(ids).length
  return others ? `Participantes que no tienes asignados: ${others}` : ''
}

/** The name of the only participant, or how many they are. */
export const stringCountClients = ({ participants }: LiveSession): string =>
  (participants.length > 1 ? `${participants.length} invitados` : knownClients(participants).map(fullName).join())

export const placesOf = ({ limit }: Pick<LiveSession, 'limit'>): string =>
  (Number(limit) > 0 ? `Límite ${limit} plazas` : 'Sin límite de plazas')
