import { z } from 'zod'
import { reachable } from '@/both/rights'
import { not } from '@/both/selector'
import { id, optional } from '../access/arguments'
import { listedClientFields, payingClientFields, wholeClientFields } from '../access/fields'
import { method, publication } from '../declare'
import { query } from '../live/liveQuery'

/** The caller's own whole record, under the names by which the client's screens ask for it. */
const ownRecord = publication('client', [optional(id)], ({ caller }, accountId) =>
  accountId === caller.accountId ? [query('clients', { _id: caller.clientId }, wholeClientFields)] : [],
)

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

  allActiveAddonsForProfessional: publication('trainer', [], ({ caller }) => [
    query('addons', { professionalId: caller.trainerId, removed: not(true) }),
  ]),

  /** A product, for whoever has its link. */
  addonById: publication('anyone', [optional(id)], (_, addonId) =>
    addonId ? [query('addons', { _id: addonId, removed: not(true) }, ['name', 'description', 'price', 'professionalId'])] : [],
  ),

  clientByUserId: ownRecord,
  clientProfileByUserIdEvolution: ownRecord,
  clientProfileByUserIdNutri: ownRecord,
}

export const versionMethods = {
  /** The version that phones should have. */
  checkVersion: method('anyone', [], ({ settings }) => settings.APP_VERSION),
}
