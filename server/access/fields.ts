import type { Path } from '@/both/selector'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'

/** Which fields of a record each audience receives. Whoever is not named here receives none. */

type TrainerFields = readonly Path<Professional>[]
type ClientFields = readonly Path<Client>[]

/** Visitors of a trainer's public pages. */
export const brandFields = [
  'personalData.subdomain',
  'personalData.business',
  'personalData.images.logoId',
  'personalData.colorBackground',
  'personalData.colorText',
  'personalData.linkToStores',
  'personalData.adsPixel',
  'personalData.fbPixel',
  'paymentsData.products',
  'paymentsData.stripe_user_id',
  'landingInfo',
] as const satisfies TrainerFields

/** A trainer, of his own record. */
export const ownTrainerFields = [
  'userId',
  'guestId',
  'createdAt',
  'personalData',
  'subscriptionData',
  'preferences',
  'bookingPreferences',
  'appFooterType',
  'customMetrics',
  'clientTags',
  'exerciseTags',
  'forms',
  'paymentsData',
  'landingInfo',
  'calculatedClients',
  'zoomData.connected',
  'notifications',
  'consents',
] as const satisfies TrainerFields

const brandAndName = [
  'personalData.name',
  'personalData.surname',
  'personalData.business',
  'personalData.subdomain',
  'personalData.images',
  'personalData.colorBackground',
  'personalData.colorText',
  'personalData.linkToStores',
  'paymentsData.products',
  'paymentsData.stripe_user_id',
] as const satisfies TrainerFields

/** The members of a team, of its owner. Their devices keep it after they have signed out. */
export const managerFields = [
  ...brandAndName,
  'forms',
  'clientTags',
  'customMetrics',
] as const satisfies TrainerFields

/** The owner of a team, of its members. */
export const memberFields = [
  'createdAt',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'personalData.images',
  'subscriptionData.compliance',
  'subscriptionData.lastActivity',
] as const satisfies TrainerFields

/** A client, of the owner of the team that trains him. */
export const clientsTrainerFields = [
  ...brandAndName,
  'appFooterType',
  'preferences.print',
  'bookingPreferences',
] as const satisfies TrainerFields

/** A client, of the members of the team who are assigned to him. */
export const assignedTrainerFields = [
  'personalData.name',
  'personalData.surname',
  'personalData.images.profileId',
] as const satisfies TrainerFields

/** A client, of his own record, on every screen: all but what only a few screens draw and may be long. */
export const ownClientFields = [
  'userId',
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'documents',
  'personalData',
  'subscriptionData',
  'evolution.height',
  'notifications',
] as const satisfies ClientFields

/** The trainers who reach a client, in lists of all their clients. */
export const listedClientFields = [
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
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
  'subscriptionData.unreadPurchases',
] as const satisfies ClientFields

/** The trainers who reach a client, beside what he has paid. */
export const payingClientFields = [
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'subscriptionData.professionalId',
  'subscriptionData.stripeCustomer',
] as const satisfies ClientFields

/** A client of his own whole record, and the trainers who reach him. */
export const wholeClientFields = [
  'userId',
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'documents',
  'personalData',
  'subscriptionData',
  'evolution',
  'nutrition',
  'notifications',
] as const satisfies ClientFields
