import type { Route } from '@/server/platform/routes'
import { followSubscription } from './clientPlans'
import { followAccount } from './connecting'
import { settleOrder } from './orders/settle'
import { NoAnswer } from './service/client'
import { newsOf } from './service/events'
import { endSubscription } from './service/subscriptions'

/** The webhook of the payment service. The service repeats every event that is not answered with a success. */
export const hearEvent: Route = async (context, { body, headers }) => {
  const { db, settings } = context
  if (!settings.STRIPE_WEBHOOK_SECRET) return { status: 404 }
  const news = await newsOf(settings, body, String(headers['stripe-signature'] ?? ''))
  if (news === 'forged') return { status: 400 }
  if (!news) return { status: 200 }

  const { account, order, subscription, ofAccount } = news
  try {
    let { state } = (order && (await db.orders.findOne({ _id: order, account }, ['state']))) || {}
    // Settles the order first, since it may be given up at this very moment.
    if (order && state === 'open') ({ state } = await settleOrder(context, order))
    // The subscription was created after its order was dropped. If the first month is free, it runs, and would charge
    // the next one.
    if (subscription && state === 'dropped') await endSubscription({ settings, account }, subscription)
    if (subscription) await followSubscription(context, { settings, account }, subscription)
    if (ofAccount) await followAccount(context, news)
    return { status: 200 }
  } catch (error) {
    if (error instanceof NoAnswer) return { status: 503 }
    throw error
  }
}
