import { z } from 'zod'
import { buyerInList, clientInList } from '@/both/clients/rows'
import { reachable } from '@/both/rights'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

export const listPublications = {
  allClientsIncludingArchivedOnlyPersonalData: publication('trainer', [], ({ caller }) => [
    query('clients', reachable(caller), clientInList),
  ]),

  /** Clients with their ids at the card-payment service. */
  allClients: publication('trainer', [], ({ caller }) => [query('clients', reachable(caller), buyerInList)]),

  /** The invitations that the caller has sent, accepted ones too. */
  allGuests: publication('trainer', [z.enum(['client', 'collaborator'])], ({ caller }, type) => [
    query('guests', { professionalId: caller.trainerId, type }),
  ]),
}
