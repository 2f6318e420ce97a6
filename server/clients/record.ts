import { reachable } from '@/both/rights'
import { id, optional } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { ownClientFields, ownWholeFields, wholeClientFields } from './fields'
import { followArchived } from './shared/archived'

/** The client's own whole record. Screens subscribe to it under several names. */
const ownRecord = publication('client', [optional(id)], async ({ caller, follow }, accountId) => {
  if (accountId !== caller.accountId) return []
  // Archived clients do not receive their nutrition plans, which are kept for their return.
  const isArchived = await followArchived(caller, follow)
  const fields = ownWholeFields.filter((field) => !isArchived || field !== 'nutrition')
  return [query('clients', { _id: caller.clientId }, fields)]
})

export const recordPublications = {
  /** The part of the client's own record that the navigation bars and most screens need. */
  clientProfileByUserIdBasic: publication('client', [optional(id)], ({ caller }, accountId) =>
    accountId === caller.accountId ? [query('clients', { _id: caller.clientId }, ownClientFields)] : []),

  clientProfile: ownRecord,
  clientByUserId: ownRecord,
  clientProfileByUserIdEvolution: ownRecord,
  clientProfileByUserIdNutri: ownRecord,

  /** One client, for the trainers who reach them. */
  clientProfileByID: publication('trainer', [optional(id)], ({ caller }, clientId) =>
    clientId ? [query('clients', { ...reachable(caller), _id: clientId }, wholeClientFields)] : []),

}
