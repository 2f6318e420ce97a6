import { reachable } from '@/both/rights'
import { id, optional } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { ownClientFields, ownWholeFields, wholeClientFields } from './fields'
import { followArchived } from './shared/archived'

/** The caller's own whole record, under the names by which the client's screens ask for it. */
const ownRecord = publication('client', [optional(id)], async ({ caller, follow }, accountId) => {
  if (accountId !== caller.accountId) return []
  // His nutrition plans wait for him while he is archived.
  const isArchived = await followArchived(caller, follow)
  const fields = ownWholeFields.filter((field) => !isArchived || field !== 'nutrition')
  return [query('clients', { _id: caller.clientId }, fields)]
})

export const recordPublications = {
  /** The caller's own record, as the bars and most screens need it. */
  clientProfileByUserIdBasic: publication('client', [optional(id)], ({ caller }, accountId) =>
    accountId === caller.accountId ? [query('clients', { _id: caller.clientId }, ownClientFields)] : []),

  clientProfile: ownRecord,
  clientByUserId: ownRecord,
  clientProfileByUserIdEvolution: ownRecord,
  clientProfileByUserIdNutri: ownRecord,

  /** One client, for the trainers who reach him. */
  clientProfileByID: publication('trainer', [optional(id)], ({ caller }, clientId) =>
    clientId ? [query('clients', { ...reachable(caller), _id: clientId }, wholeClientFields)] : []),

}
