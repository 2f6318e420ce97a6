import { not, oneOf, type Path } from '@/both/platform/selector'
import type { SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'
import { elements } from '@/server/platform/database/documents/fields'

/** Which fields of a trainer's record each audience receives. Whoever is not named here receives none. */

type TrainerFields = readonly Path<Professional>[]

/** The plans on sale, and of the others those that somebody has a link to or was offered. */
const plansFor = (known: string[]) =>
  elements<SubscriptionPlan>('paymentsData.products', { anyOf: [{ removed: not(true) }, { id: oneOf(known) }] })

/** Visitors of a trainer's public pages. */
const brand = [
  'personalData.subdomain',
  'personalData.business',
  'personalData.images.logoId',
  'personalData.colorBackground',
  'personalData.colorText',
  'personalData.linkToStores',
  'personalData.adsPixel',
  'personalData.fbPixel',
  'paymentsData.stripe_user_id',
  'paymentsData.cannotCharge',
  'landingInfo',
] as const satisfies TrainerFields

export const brandFields = [...brand, plansFor([])]
export const brandWithPlan = (planId: string) => [...brand, plansFor([planId])]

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
  'paymentsData.stripe_user_id',
  'paymentsData.cannotCharge',
] as const satisfies TrainerFields

/** The members of a team, of its owner. Their devices keep it after they have signed out. */
export const managerFields = [
  ...brandAndName,
  'paymentsData.products',
  'forms',
  'clientTags',
  'customMetrics',
] as const satisfies TrainerFields

/** A client, of the owner of the team that trains him. */
export const clientsTrainerFields = (offeredPlans: string[]) => [
  ...brandAndName,
  plansFor(offeredPlans),
  'appFooterType',
  'preferences.print',
  'bookingPreferences',
] as const

/** A client, of the members of the team who are assigned to him. */
export const assignedTrainerFields = [
  'personalData.name',
  'personalData.surname',
  'personalData.images.profileId',
] as const satisfies TrainerFields
