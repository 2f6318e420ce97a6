import type { Path } from '@/both/platform/selector'
import type { Client } from '@/collections/clients'

/** The fields of a client's record that trainers and the client receive. Nobody else receives any. */

type ClientFields = readonly Path<Client>[]

/** Short fields, which are always sent. Long ones, such as `nutrition`, go only to the few screens that show them. */
const shortFields = [
  'userId',
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'documents',
  'notifications',
] as const satisfies ClientFields

/** The client's whole record, for trainers who reach the client. */
export const wholeClientFields = [
  ...shortFields,
  'personalData',
  'subscriptionData',
  'evolution',
  'nutrition',
] as const satisfies ClientFields

/** The client's own record, for all their screens. What trainers write for themselves is missing here. */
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
  'subscriptionData.credit',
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

/** Fields of a session voucher and its redeemed sessions. Clients receive them whole, and so any field added here. */
export type SentWithVouchers =
  | 'id' | 'name' | 'sessions' | 'expirationDate' | 'consumedSessions' | 'visibleToClients' | 'redeemDates'
  | 'createdAt' | 'updatedAt' | 'sessionNumber' | 'sessionDate' | 'comment' | 'professionalId' | 'profName'

/** The client's own whole record, without the trainers' notes on their evolution. */
export const ownWholeFields = [
  ...ownClientFields,
  'nutrition',
  'evolution.metrics',
  'evolution.checks',
  'evolution.photos',
] as const satisfies ClientFields
