import type { Path } from '@/both/platform/selector'
import type { Client } from '@/collections/clients'

/** Which fields of a client's record each audience receives. Whoever is not named here receives none. */

type ClientFields = readonly Path<Client>[]

/** All but what only a few screens draw and may be long. */
const shortFields = [
  'userId',
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'documents',
  'personalData',
  'subscriptionData',
  'notifications',
] as const satisfies ClientFields

/** A client, of his own record, on every screen. */
export const ownClientFields = [...shortFields, 'evolution.height'] as const satisfies ClientFields

/** The trainers who reach a client, of his whole record. */
export const wholeClientFields = [...shortFields, 'evolution', 'nutrition'] as const satisfies ClientFields

/** A client of his own whole record: all but his trainers' notes on his evolution. */
export const ownWholeFields = [
  ...shortFields,
  'nutrition',
  'evolution.height',
  'evolution.metrics',
  'evolution.checks',
  'evolution.photos',
] as const satisfies ClientFields
