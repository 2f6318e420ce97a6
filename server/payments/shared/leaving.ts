import { isRunning } from '@/both/payments/renewal'
import { Refusal } from '@/both/platform/caller'
import type { Client } from '@/collections/clients'
import { outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'
import { sellerOf } from '../sellers'
import { detachCards } from '../service/charging'
import { retryable } from '../service/client'
import { endSubscription } from '../service/subscriptions'

/** Ends the payments of clients who lose their plan, or whose record is deleted. */

/** Ends the client's subscription at the payment service, if it runs. First commits what was written so far. */
export async function settleCardSubscription(context: TransactionContext, { subscriptionData }: Client): Promise<void> {
  const { stripeSubscription, professionalId } = subscriptionData
  if (!stripeSubscription || !isRunning(subscriptionData)) return
  const seller = await sellerOf(context, professionalId).catch((error: unknown) => {
    if (!(error instanceof Refusal)) throw error
    throw new Refusal(`Cancela primero la suscripción de este cliente: todavía se le está cobrando. ${error.reason}`)
  })
  await context.commit()
  await endSubscription(seller, stripeSubscription)
}

/** Refuses if the client is buying, or has a new plan since `settled` was read. Lock the record before a deletion. */
export async function expectNoPurchase({ db }: TransactionContext, held: Client, settled: Client): Promise<void> {
  const hasOtherPlan = held.subscriptionData.stripeSubscription !== settled.subscriptionData.stripeSubscription
  if (hasOtherPlan || (await db.orders.count({ openFor: held.userId }))) {
    throw new Refusal('Este cliente tiene un pago en curso. Vuelve a intentarlo en unos minutos.')
  }
}

interface Payer {
  account: string
  customer: string
}

const detachHis = outboxWork('cards of clients', async (context, { account, customer }: Payer) => {
  await context.commit()
  await detachCards({ settings: context.settings, account }, customer).catch(retryable)
}, { asksOutside: true })

/** Deletes the client's cards at the payment service, where they could still be charged. */
export async function forgetCards(context: TransactionContext, { subscriptionData }: Client): Promise<void> {
  const { stripeCustomer: customer, professionalId } = subscriptionData
  const owner = customer && (await context.db.professionals.get(professionalId, ['paymentsData.stripe_user_id']))
  const account = owner && owner.paymentsData?.stripe_user_id
  if (account) await detachHis(context, [{ account, customer }])
}
