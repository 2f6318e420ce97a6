import { isRunning } from '@/both/payments/renewal'
import { Refusal } from '@/both/platform/caller'
import type { Client } from '@/collections/clients'
import { owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'
import { sellerOf } from '../sellers'
import { detachCards } from '../service/charging'
import { unlessSilent } from '../service/client'
import { endSubscription } from '../service/subscriptions'

/** Nobody may go on paying once his plan, or he himself, is gone. */

/** Ends his subscription at the payment service, if it runs. What was written so far is committed then. */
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

/** To be asked while his record is held: he is buying nothing, and has bought no plan since `settled` was read. */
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

const detachHis = owed('cards of clients', async (context, { account, customer }: Payer) => {
  await context.commit()
  await detachCards({ settings: context.settings, account }, customer).catch(unlessSilent)
}, { asksOutside: true })

/** The service would keep his cards, ready to be charged. */
export async function forgetCards(context: TransactionContext, { subscriptionData }: Client): Promise<void> {
  const { stripeCustomer: customer, professionalId } = subscriptionData
  const owner = customer && (await context.db.professionals.get(professionalId, ['paymentsData.stripe_user_id']))
  const account = owner && owner.paymentsData?.stripe_user_id
  if (account) await detachHis(context, [{ account, customer }])
}
