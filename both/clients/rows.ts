import type { Client } from '@/collections/clients'
import type { Path, Picked } from '../platform/selector'

/** The fields of a client in the trainers' list of clients. */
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
  'subscriptionData.credit',
  'subscriptionData.stripeSubscription',
  'subscriptionData.unreadPurchases',
] as const satisfies readonly Path<Client>[]

/** The fields of a client in the trainers' lists of payments, which show who has paid. */
export const buyerInList = [
  'imgId',
  'personalData.name',
  'personalData.surname',
  'personalData.email',
  'subscriptionData.professionalId',
  'subscriptionData.stripeCustomer',
] as const satisfies readonly Path<Client>[]

/** A client as lists send it to the page. `wholeClient` returns the client with all fields, once they have arrived. */
export interface ClientRow extends Picked<Client, '_id' | (typeof clientInList | typeof buyerInList)[number]> {}

export const isWhole = (client: ClientRow): client is Client => 'userId' in client
