import { reachable } from '@/both/rights'
import { id, optional } from '../access/arguments'
import { ownClientFields, wholeClientFields } from '../access/fields'
import { publication } from '../declare'
import { query } from '../live/liveQuery'

export const clientPublications = {
  /** The caller's own record, as the bars and most screens need it. */
  clientProfileByUserIdBasic: publication('client', [optional(id)], ({ caller }, accountId) =>
    accountId === caller.accountId ? [query('clients', { _id: caller.clientId }, ownClientFields)] : [],
  ),

  clientProfile: publication('client', [optional(id)], ({ caller }, accountId) =>
    accountId === caller.accountId ? [query('clients', { _id: caller.clientId }, wholeClientFields)] : [],
  ),

  /** One client, for the trainers who reach him. */
  clientProfileByID: publication('trainer', [optional(id)], ({ caller }, clientId) =>
    clientId ? [query('clients', { ...reachable(caller), _id: clientId }, wholeClientFields)] : [],
  ),

  /** The caller's own conversation with a client. */
  conversationWithClient: publication('trainer', [optional(id)], ({ caller }, clientId) =>
    clientId ? [query('conversations', { clientId, professionalId: caller.trainerId }, ['clientId', 'active'])] : [],
  ),
}
