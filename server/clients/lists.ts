import { z } from 'zod'
import { reachable } from '@/both/rights'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { listedClientFields, payingClientFields } from './fields'

export const listPublications = {
  allClientsIncludingArchivedOnlyPersonalData: publication('trainer', [], ({ caller }) => [
    query('clients', reachable(caller), listedClientFields),
  ]),

  /** Who is who at the card-payment service. */
  allClients: publication('trainer', [], ({ caller }) => [query('clients', reachable(caller), payingClientFields)]),

  /** The invitations that the caller has sent, accepted ones too. */
  allGuests: publication('trainer', [z.enum(['client', 'collaborator'])], ({ caller }, type) => [
    query('guests', { professionalId: caller.trainerId, type }),
  ]),

}
