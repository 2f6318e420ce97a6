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

/** The trainers who reach a client, in lists of all their clients. */
export const listedClientFields = [
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'personalData.isEmailUnconfirmed',
  'personalData.demo',
  'subscriptionData.professionalId',
  'subscriptionData.collaboratorId',
  'subscriptionData.archived',
  'subscriptionData.mode',
  'subscriptionData.compliance',
  'subscriptionData.status',
  'subscriptionData.plan_name',
  'subscriptionData.planActive',
  'subscriptionData.waitingForOfferedPlan',
  'subscriptionData.current_period_end',
  'subscriptionData.cancel_at_period_end',
  'subscriptionData.canceled_at',
  'subscriptionData.stripeSubscription',
  'subscriptionData.unreadPurchases',
] as const satisfies ClientFields

/** The trainers who reach a client, beside what he has paid. */
export const payingClientFields = [
  'imgId',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'subscriptionData.professionalId',
  'subscriptionData.stripeCustomer',
] as const satisfies ClientFields

/** The trainers who reach a client, of his whole record. */
export const wholeClientFields = [...shortFields, 'evolution', 'nutrition'] as const satisfies ClientFields

/** A client of his own whole record: all but his trainers' notes on his evolution. */
export const ownWholeFields: ClientFields = [
  ...wholeClientFields.filter((field) => field !== 'evolution'),
  'evolution.height',
  'evolution.metrics',
  'evolution.checks',
  'evolution.photos',
]
