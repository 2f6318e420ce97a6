import type Stripe from 'stripe'
import type { ClientSubscription, PlanStatus } from '@/collections/clients'
import type { Coupon } from '@/collections/payments'
import { type Instant, now } from '@/collections/types'
import { couponOf } from './catalogue'
import { ask, idOf, Rejection, type Seller, Silence, wantsOwner } from './client'

/** A subscription as the payment service has it at one moment, in the terms of a client's record. */
export interface Subscription {
  id: string
  askedAt: Instant
  status: PlanStatus
  /** Ids of its one item, and of that item's price and product. */
  item: string
  price: string
  product: string
  coupon?: Coupon
  start: Instant
  periodStart: Instant
  periodEnd: Instant
  /** When the service began, which put off the next charge. */
  serviceStart?: Instant
  endsWithPeriod: boolean
  canceledAt?: Instant
  canceledBy?: ClientSubscription['canceledBy']
  /** Its newest invoice, and whether that is of a renewal. */
  invoice?: string
  isRenewed: boolean
  /** Where its owner confirms a change of price that waits for him. */
  confirmAt?: string
}

const statuses: Record<string, PlanStatus> = {
  active: 'active',
  trialing: 'trialing',
  past_due: 'past_due',
  incomplete: 'incomplete',
  canceled: 'canceled',
  incomplete_expired: 'canceled',
}

const instantOf = (seconds: number): Instant => new Date(seconds * 1000).toISOString()
const secondsOf = (instant: Instant): number => Math.floor(Date.parse(instant) / 1000)

export async function subscriptionOf(seller: Seller, id: string): Promise<Subscription> {
  const askedAt = now()
  const found = await ask(seller, (stripe, options) =>
    stripe.subscriptions.retrieve(id, { expand: ['discounts.source.coupon', 'latest_invoice'] }, options))
  const { items: { data: [item] }, discounts: [discount], latest_invoice: invoice, trial_start, canceled_at } = found
  if (!item) throw new Silence()
  const coupon = typeof discount === 'object' ? discount.source.coupon : null
  const newest = typeof invoice === 'object' ? invoice : undefined
  return {
    id,
    askedAt,
    status: statuses[found.status] ?? 'issue',
    item: item.id,
    price: item.price.id,
    product: idOf(item.price.product) ?? '',
    coupon: coupon && typeof coupon === 'object' ? couponOf(coupon) : undefined,
    start: instantOf(found.start_date),
    periodStart: instantOf(item.current_period_start),
    periodEnd: instantOf(item.current_period_end),
    serviceStart: trial_start ? instantOf(trial_start) : undefined,
    endsWithPeriod: found.cancel_at_period_end,
    canceledAt: canceled_at ? instantOf(canceled_at) : undefined,
    canceledBy: (['Cliente', 'Entrenador'] as const).find((who) => who === found.metadata.canceledBy),
    invoice: idOf(invoice),
    isRenewed: newest?.billing_reason === 'subscription_cycle',
    confirmAt: (found.pending_update && newest?.hosted_invoice_url) ?? undefined,
  }
}

async function update(
  seller: Seller, id: string, change: Stripe.SubscriptionUpdateParams, key?: string,
): Promise<void> {
  await ask(seller, (stripe, options) => stripe.subscriptions.update(id, change, options), key)
}

/** Switches the renewal off in somebody's name, or without one on again. */
export const setRenewal = (seller: Seller, id: string, canceledBy?: Subscription['canceledBy']) =>
  update(seller, id, { cancel_at_period_end: !!canceledBy, metadata: { canceledBy: canceledBy ?? '' } })

/** By a trial: to move the billing anchor instead would charge the period a second time. */
export const putOffCharge = (seller: Seller, id: string, until: Instant) =>
  update(seller, id, { trial_end: secondsOf(until), proration_behavior: 'none' })

export interface PriceChange {
  price: string
  /** The cents that the unused time is worth. The service works them out itself, but takes a trial for unpaid. */
  unused: number
  key: string
}

/**
 * Charges the difference at once, in the absence of whoever pays, and changes nothing if the card is refused. If its
 * bank wants him to confirm, the service keeps the change for a day, until he has done so.
 */
export async function changePrice(
  seller: Seller, subscription: Subscription, { price, unused, key }: PriceChange,
): Promise<void> {
  const { id, item, product, status } = subscription
  // A coupon made the period cheaper, and with it this credit: it must not cut it once more.
  const credit = { price_data: { currency: 'eur', product, unit_amount: -unused }, discountable: false }
  const change: Stripe.SubscriptionUpdateParams = {
    items: [{ id: item, price }],
    ...(status === 'trialing'
      ? { trial_end: 'now', proration_behavior: 'none', add_invoice_items: unused ? [credit] : undefined }
      : { proration_behavior: 'always_invoice' }),
  }
  await update(seller, id, { ...change, off_session: true, payment_behavior: 'error_if_incomplete' }, key)
    .catch((error: unknown) => {
      if (!(error instanceof Rejection && wantsOwner(error))) throw error
      return update(seller, id, { ...change, payment_behavior: 'pending_if_incomplete' }, `${key} confirmed`)
    })
}

/** Ends it now, unless it has ended. */
export async function endSubscription(seller: Seller, id: string): Promise<void> {
  if ((await subscriptionOf(seller, id)).status === 'canceled') return
  await ask(seller, (stripe, options) => stripe.subscriptions.cancel(id, {}, options))
}
