import type { Services } from '@/server/platform/services'
import { sellerOf } from '../sellers'
import { setCustomerEmail } from '../service/charging'

/** What the payment service writes to a client, as that his card was refused, goes to the address that he reads. */
export async function followPayerEmail(services: Services, userId: string): Promise<void> {
  const client = await services.db.clients.findOne({ userId }, ['personalData.email', 'subscriptionData'])
  if (!client?.subscriptionData.stripeCustomer) return
  const { personalData: { email }, subscriptionData: { professionalId, stripeCustomer } } = client
  await setCustomerEmail(await sellerOf(services, professionalId), stripeCustomer, email)
}
