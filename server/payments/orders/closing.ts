import { storedName } from '@/both/people'
import type { Client, ClientSubscription } from '@/collections/clients'
import type { Order } from '@/collections/orders'
import { now } from '@/collections/types'
import { returnPlaces } from '@/server/agenda/shared/sessions'
import { updateConversations } from '@/server/chat/shared/conversations'
import { enrol, ownerOf } from '@/server/clients/shared/enrolment'
import { reviewCompliance } from '@/server/planning/shared/compliance'
import { brandOfTeam } from '@/server/platform/mail/brand'
import type { Services } from '@/server/platform/services'
import type { TransactionContext } from '@/server/platform/transaction'
import { clearedPlan, copyOf, recordFields } from '../clientPlans'
import { lostOrderLetter } from '../letters'
import { returnCoupon } from '../service/catalogue'
import type { Seller } from '../service/client'
import { type Subscription, subscriptionOf } from '../service/subscriptions'
import { step } from '../steps'

/** Closes orders. Each way to do so is one transaction with all that follows from it, and so happens once. */

function close(
  services: Services, orderId: string, state: Order['state'], then: (context: TransactionContext) => Promise<void>,
) {
  return step(services, async (context) => {
    let wasOpen = false
    const closed = await context.db.orders.update(orderId, (order) => {
      wasOpen = order.state === 'open'
      if (!wasOpen) return
      Object.assign(order, { state, closedAt: now(), openFor: undefined, payer: undefined, newcomer: undefined })
    })
    if (!closed) throw new Error(`There is no order ${orderId}`)
    if (wasOpen) await then(context)
    return closed
  })
}

/** Closes an order for which nothing was charged. */
export const drop = (services: Services, order: Order): Promise<Order> =>
  close(services, order._id, 'dropped', async (context) => {
    await release(context, order)
    const { _id, account, coupon, invoice } = order
    if (!coupon || !invoice) return
    context.afterCommit(() =>
      returnCoupon({ settings: services.settings, account }, coupon.id, `order ${_id} coupon`))
  })

/** Closes an order that may have been charged or not. The buyer can buy again, and the seller is asked to check. */
export const lose = (services: Services, order: Order): Promise<Order> =>
  close(services, order._id, 'lost', async (context) => {
    await release(context, order)
    context.afterAnswer(async () => {
      const { userId, personalData: { email } } = await ownerOf(context, order.teamId)
      const { isUnconfirmed } = (await context.db.accounts.get(userId, ['isUnconfirmed'])) ?? {}
      const brand = await brandOfTeam(context, isUnconfirmed ? undefined : order.teamId)
      const letter = lostOrderLetter(brand, order, `${context.settings.ROOT_URL}/pagos`, isUnconfirmed)
      await context.mail.send({ to: email, ...letter })
    })
  })

/** Frees the visitor's place, and the account for other payments. An account that the order has created is deleted. */
async function release({ db }: TransactionContext, { accountId, newcomer }: Order): Promise<void> {
  if (newcomer?.hasMadeAccount) await db.accounts.remove(accountId)
  else if (newcomer) await db.accounts.update(accountId, (account) => delete account.isPaying)
}

/** Closes a paid order. The buyer gets the purchase, and a visitor becomes a client first. */
export async function deliver(services: Services, seller: Seller, order: Order): Promise<Order> {
  const subscription = order.subscription ? await subscriptionOf(seller, order.subscription) : undefined
  return close(services, order._id, 'paid', async (context) => {
    const buyer = await buyerOf(context, order)
    await context.db.clients.update(buyer._id, (client) => {
      const bought = purchase(order, client.subscriptionData, subscription)
      Object.assign(client.subscriptionData, bought, { stripeCustomer: order.customer })
      client.updatedAt = now()
    })
    if (buyer.subscriptionData.archived && subscription) {
      await updateConversations(context, buyer._id, { Name: storedName(buyer), Archived: undefined })
      await returnPlaces(context, buyer)
      reviewCompliance(context, [buyer._id])
    }
  })
}

async function buyerOf(context: TransactionContext, { _id, accountId, teamId, newcomer }: Order): Promise<Client> {
  const { db } = context
  const account = newcomer && (await db.accounts.update(accountId, (stored) => {
    stored.roles = ['client']
    delete stored.isPaying
  }))
  if (account) return enrol(context, account, await ownerOf(context, teamId), newcomer.answers)
  const client = await db.clients.findOne({ userId: accountId })
  if (!client) throw new Error(`The paid order ${_id} has no buyer`)
  return client
}

function purchase(
  { goods, coupon, cents }: Order,
  { purchasedAddons = [], credit = 0 }: ClientSubscription,
  subscription?: Subscription,
): Partial<ClientSubscription> {
  if (goods.kind === 'product') {
    const { name, description, price } = goods
    const discounted = coupon && { newPrice: (cents / 100).toFixed(2), coupon }
    const bought = { name, description, price, ...discounted, date: now() }
    return {
      purchasedAddons: [...purchasedAddons, bought],
      // The payment service has subtracted the credit from the price.
      credit: Math.max(credit - cents, 0) || undefined,
      unreadPurchases: true, isUninvited: undefined, updatedAt: now(),
    }
  }
  if (!subscription) throw new Error('A plan was paid without its subscription')
  const taken = { ...clearedPlan, ...copyOf(goods), coupon, planActive: false }
  // An archived client who pays for a plan must not stay locked out.
  const settled = { offeredPlans: [], waitingForOfferedPlan: false, archived: undefined }
  return { ...taken, ...recordFields(taken, subscription, []), ...settled }
}
