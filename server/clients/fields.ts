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
  'notifications',
] as const satisfies ClientFields

/** The trainers who reach a client, of his whole record. */
export const wholeClientFields = [
  ...shortFields,
  'personalData',
  'subscriptionData',
  'evolution',
  'nutrition',
] as const satisfies ClientFields

/** A client, of his own record, on every screen. What trainers write for themselves is not named here. */
export const ownClientFields = [
  ...shortFields,
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'personalData.isEmailUnconfirmed',
  'personalData.phone',
  'personalData.birthdate',
  'personalData.gender',
  'personalData.notes',
  'personalData.parQ',
  'personalData.initialForm',
  'personalData.initialFormCompleted',
  'personalData.initialFormCompletedDate',
  'personalData.forms',
  'personalData.demo',
  'subscriptionData.professionalId',
  'subscriptionData.collaboratorId',
  'subscriptionData.archived',
  'subscriptionData.isUninvited',
  'subscriptionData.mode',
  'subscriptionData.compliance',
  'subscriptionData.status',
  'subscriptionData.plan_name',
  'subscriptionData.plan_description',
  'subscriptionData.plan_price',
  'subscriptionData.plan_frecuency',
  'subscriptionData.planActive',
  'subscriptionData.planActiveDate',
  'subscriptionData.start_date',
  'subscriptionData.current_period_end',
  'subscriptionData.canceled_at',
  'subscriptionData.cancel_at_period_end',
  'subscriptionData.cancel_at',
  'subscriptionData.isPaused',
  'subscriptionData.canceledBy',
  'subscriptionData.coupon',
  'subscriptionData.stripeSubscription',
  'subscriptionData.confirmPlanAt',
  'subscriptionData.confirmPlan',
  'subscriptionData.offeredPlans',
  'subscriptionData.waitingForOfferedPlan',
  'subscriptionData.purchasedAddons',
  'subscriptionData.sessionVouchers',
  'evolution.height',
] as const satisfies ClientFields

/** What a voucher has, and a session redeemed from it. Both go to him whole: whatever is named here, he gets. */
export type SentWithVouchers =
  | 'id' | 'name' | 'sessions' | 'expirationDate' | 'consumedSessions' | 'visibleToClients' | 'redeemDates'
  | 'createdAt' | 'updatedAt' | 'sessionNumber' | 'sessionDate' | 'comment' | 'professionalId' | 'profName'

/** A client of his own whole record: all but his trainers' notes on his evolution. */
export const ownWholeFields = [
  ...ownClientFields,
  'nutrition',
  'evolution.metrics',
  'evolution.checks',
  'evolution.photos',
] as const satisfies ClientFields
