import { not, oneOf, type Path } from '@/both/platform/selector'
import type { SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'
import { elements } from '@/server/platform/database/documents/fields'

/** The fields of a trainer's record that each audience receives. Nobody else receives any. */

type TrainerFields = readonly Path<Professional>[]

/** Selects the plans on sale, and further ones that somebody was offered, or has a link to. */
const plansFor = (known: string[]) =>
  elements<SubscriptionPlan>('paymentsData.products', { anyOf: [{ removed: not(true) }, { id: oneOf(known) }] })

/** For visitors of the trainer's public pages. */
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

/** For the trainer whose record it is. */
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

/** For the members of a team, about its owner. Their devices keep these fields after the sign-out. */
export const managerFields = [
  ...brandAndName,
  'paymentsData.products',
  'forms',
  'clientTags',
  'customMetrics',
] as const satisfies TrainerFields

/** For clients, about the owner of the team that trains them. */
export const clientsTrainerFields = (offeredPlans: string[]) => [
  ...brandAndName,
  plansFor(offeredPlans),
  'appFooterType',
  'preferences.print',
  'bookingPreferences',
] as const

/** For clients, about the members of the team who are assigned to them. */
export const assignedTrainerFields = [
  'personalData.name',
  'personalData.surname',
  'personalData.images.profileId',
] as const satisfies TrainerFields
