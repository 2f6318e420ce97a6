import type { Client } from '@/collections/clients'
import type { Path, Picked } from '../platform/selector'

/** What the trainers' list gives of a client. */
export const clientInList = [
  'imgId',
  'createdAt',
  'updatedAt',
  'tags',
  'documents',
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
] as const satisfies readonly Path<Client>[]

/** What the trainers' lists of payments give of a client, to tell by whom one is. */
export const buyerInList = [
  'imgId',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'subscriptionData.professionalId',
  'subscriptionData.stripeCustomer',
] as const satisfies readonly Path<Client>[]

/** A client as a page has him from any list. `wholeClient` gives the rest, once that has come. */
export interface ClientRow extends Picked<Client, '_id' | (typeof clientInList | typeof buyerInList)[number]> {}

export const isWhole = (client: ClientRow): client is Client => 'userId' in client
