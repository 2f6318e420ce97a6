import { Refusal } from '@/both/caller'
import type { Client } from '@/collections/clients'
import type { Whole } from '@/server/platform/transaction'
import { followSubscription, isRunning } from '../clientPlans'
import { sellerOf } from '../sellers'
import { endSubscription, setRenewal, subscriptionOf } from '../service/subscriptions'

/** Nobody may go on paying once his plan, or he himself, is gone. */

/** His subscription, if it runs, and whose it is. What was written so far is committed then. */
async function runningSubscription(context: Whole, { subscriptionData }: Client) {
  const { stripeSubscription: id, professionalId } = subscriptionData
  if (!id || !isRunning(subscriptionData)) return undefined
  const seller = await sellerOf(context, professionalId).catch((error: unknown) => {
    if (!(error instanceof Refusal)) throw error
    throw new Refusal(`Cancela primero la suscripción de este cliente: todavía se le está cobrando. ${error.reason}`)
  })
  await context.commit()
  return { seller, id }
}

/** Ends his subscription at the payment service. */
export async function settleCardSubscription(context: Whole, client: Client): Promise<void> {
  const running = await runningSubscription(context, client)
  if (running) await endSubscription(running.seller, running.id)
}

/** Lets his subscription end with the period that he has paid. */
export async function stopRenewal(context: Whole, client: Client): Promise<void> {
  if (client.subscriptionData.cancel_at_period_end) return
  const running = await runningSubscription(context, client)
  if (!running) return
  const { seller, id } = running
  if ((await subscriptionOf(seller, id)).status !== 'canceled') await setRenewal(seller, id, 'Entrenador')
  await followSubscription(context, seller, id)
}

/** To be asked while his record is held: he is buying nothing, and has bought no plan since `settled` was read. */
export async function expectNoPurchase({ db }: Whole, held: Client, settled: Client): Promise<void> {
  const hasOtherPlan = held.subscriptionData.stripeSubscription !== settled.subscriptionData.stripeSubscription
  if (hasOtherPlan || (await db.orders.count({ openFor: held.userId }))) {
    throw new Refusal('Este cliente tiene un pago en curso. Vuelve a intentarlo en unos minutos.')
  }
}
