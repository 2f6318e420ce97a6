import { present } from '@/both/platform/selector'
import { outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'
import { sellerOf } from '../sellers'
import { updateCustomer } from '../service/charging'
import { retryable } from '../service/client'

const tellEmail = outboxWork('emails of payers', async (context, { userId }: { userId: string }) => {
  const client = await context.db.clients.findOne({ userId }, ['personalData.email', 'subscriptionData'])
  if (!client?.subscriptionData.stripeCustomer) return
  const { personalData: { email }, subscriptionData: { professionalId, stripeCustomer } } = client
  await context.commit()
  await updateCustomer(await sellerOf(context, professionalId), stripeCustomer, { email }).catch(retryable)
}, { asksOutside: true })

/** Tells the payment service a client's new address, to which it sends mails itself, as about a refused card. */
export async function followPayerEmail(context: TransactionContext, userId: string): Promise<void> {
  const isPayer = await context.db.clients.count({ userId, 'subscriptionData.stripeCustomer': present })
  if (isPayer) await tellEmail(context, [{ userId }])
}
