import type { Route } from '@/server/platform/routes'
import { followSubscription } from './clientPlans'
import { followAccount } from './connecting'
import { settleOrder } from './orders/settle'
import { Silence } from './service/client'
import { newsOf } from './service/events'

/** Where the payment service tells what has happened. It tells again whatever is not answered with a success. */
export const hearEvent: Route = async (context, { body, headers }) => {
  const { db, settings } = context
  if (!settings.STRIPE_WEBHOOK_SECRET) return { status: 404 }
  const news = await newsOf(settings, body, String(headers['stripe-signature'] ?? ''))
  if (news === 'forged') return { status: 400 }
  if (!news) return { status: 200 }

  const { account, order, subscription, ofAccount } = news
  try {
    if (order && (await db.orders.count({ _id: order, account, state: 'open' }))) await settleOrder(context, order)
    if (subscription) await followSubscription(context, { settings, account }, subscription)
    if (ofAccount) await followAccount(context, news)
    return { status: 200 }
  } catch (error) {
    if (error instanceof Silence) return { status: 503 }
    throw error
  }
}
