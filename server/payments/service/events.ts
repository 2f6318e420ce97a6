import type Stripe from 'stripe'
import type { Settings } from '@/server/platform/settings'
import { clientFor, idOf } from './client'

/** The subject of an event. Nothing else in the event is used, since events come late, twice and in any order. */
export interface News {
  account: string
  order?: string
  subscription?: string
  ofAccount?: 'updated' | 'deauthorized'
}

/** Returns an event's subject, if it concerns us, or `forged` if the service has not just signed these very bytes. */
export async function newsOf(
  settings: Settings,
  body: Buffer,
  signature: string,
): Promise<News | 'forged' | undefined> {
  const stripe = await clientFor(settings)
  let event: Stripe.Event
  try {
    event = stripe.webhooks.constructEvent(body, signature, settings.STRIPE_WEBHOOK_SECRET)
  } catch {
    return 'forged'
  }
  // A live platform also gets the test events of its accounts.
  if (!event.account || event.livemode !== settings.STRIPE_SECRET_KEY.includes('k_live_')) return undefined
  const subject = subjectOf(event)
  return subject && { account: event.account, ...subject }
}

function subjectOf(event: Stripe.Event): Omit<News, 'account'> | undefined {
  switch (event.type) {
    case 'customer.subscription.updated':
    case 'customer.subscription.deleted':
      return { subscription: event.data.object.id, order: event.data.object.metadata.order }
    case 'invoice.paid':
    case 'invoice.payment_failed':
    case 'invoice.payment_action_required':
    case 'invoice.voided': {
      const { metadata, parent } = event.data.object
      const details = parent?.subscription_details
      return { subscription: idOf(details?.subscription), order: metadata?.order ?? details?.metadata?.order }
    }
    case 'account.updated':
      return { ofAccount: 'updated' }
    case 'account.application.deauthorized':
      return { ofAccount: 'deauthorized' }
    default:
      return undefined
  }
}
