import type Stripe from 'stripe'
import type { ClientSubscription, PlanStatus } from '@/collections/clients'
import type { Coupon } from '@/collections/payments'
import { type Instant, now } from '@/collections/types'
import { couponOf } from './catalogue'
import { ask, idOf, needsConfirmation, NoAnswer, Rejection, type Seller } from './client'

/** The state of a subscription at the payment service, at the moment `askedAt`, in the words of a client's record. */
export interface Subscription {
  id: string
  askedAt: Instant
  status: PlanStatus
  /** The ids of its only item, and of the item's price and product. */
  item: string
  price: string
  product: string
  coupon?: Coupon
  start: Instant
  periodStart: Instant
  periodEnd: Instant
  /** The next charge. It comes before the end of a period that is longer than a charge can be postponed at once. */
  nextCharge: Instant
  /** The end of the time that was paid without a gap from the start. */
  paidUntil: Instant
  /** When the trainer's service started, which postponed the next charge, and the cents paid for the time until it. */
  serviceStart?: Instant
  paid?: number
  customer: string
  card?: string
  endsWithPeriod: boolean
  /** The time of its end, if the seller has chosen a day. */
  endsOn?: Instant
  /** True while the seller has paused the charges. */
  isPaused: boolean
  canceledAt?: Instant
  canceledBy?: ClientSubscription['canceledBy']
  /**
   * Cents that the service will subtract from the customer's next payments, after a change to a cheaper plan. Missing
   * if the customer was deleted there.
   */
  credit?: number
  /** The newest invoice, and whether it is for a renewal. */
  invoice?: string
  isRenewed: boolean
  /** True while a renewal has yet to be charged. The service waits for an hour after it has created the invoice. */
  isAwaitingCharge: boolean
  /** Where the client pays a renewal that the card has not paid, or confirms a change of price, and the new price. */
  confirmAt?: string
  confirmPrice?: string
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
    stripe.subscriptions.retrieve(id, { expand: ['customer', 'discounts.source.coupon', 'latest_invoice'] }, options))
  const { items: { data: [item] }, discounts: [discount], latest_invoice: invoice, trial_start, canceled_at } = found
  const { customer } = found
  if (!item) throw new NoAnswer()
  const coupon = typeof discount === 'object' ? discount.source.coupon : null
  const newest = typeof invoice === 'object' ? invoice : undefined
  const [periodStart, itemEnd] = [instantOf(item.current_period_start), instantOf(item.current_period_end)]
  const isPaid = newest?.status === 'paid' || newest?.billing_reason === 'subscription_update'
  const isRenewed = newest?.billing_reason === 'subscription_cycle'
  // True if the client has to act: the service does not retry a charge that a bank wants confirmed.
  const isHisTurn = newest?.status === 'open' && (!!found.pending_update || found.status === 'past_due')
  const { putOffUntil = '', paid, canceledBy } = found.metadata
  const periodEnd = found.status === 'trialing' && putOffUntil > itemEnd ? putOffUntil : itemEnd
  const endsOn = found.cancel_at && !found.cancel_at_period_end ? instantOf(found.cancel_at) : undefined
  return {
    id,
    askedAt,
    status: statuses[found.status] ?? 'issue',
    item: item.id,
    price: item.price.id,
    product: idOf(item.price.product) ?? '',
    coupon: coupon && typeof coupon === 'object' ? couponOf(coupon) : undefined,
    start: instantOf(found.start_date),
    periodStart,
    periodEnd,
    nextCharge: itemEnd,
    paidUntil: isPaid ? periodEnd : periodStart,
    serviceStart: trial_start ? instantOf(trial_start) : undefined,
    paid: paid ? Number(paid) : undefined,
    customer: idOf(customer) ?? '',
    card: idOf(found.default_payment_method),
    endsWithPeriod: found.cancel_at_period_end || (!!endsOn && endsOn <= periodEnd),
    endsOn,
    isPaused: !!found.pause_collection,
    canceledAt: canceled_at ? instantOf(canceled_at) : undefined,
    canceledBy: (['Cliente', 'Entrenador'] as const).find((who) => who === canceledBy),
    credit: typeof customer === 'object' && !customer.deleted ? Math.max(-customer.balance, 0) : undefined,
    invoice: idOf(invoice),
    isRenewed,
    isAwaitingCharge: isRenewed && (newest.status === 'draft' || newest.status === 'open'),
    confirmAt: (isHisTurn && newest.hosted_invoice_url) || undefined,
    confirmPrice: found.pending_update?.subscription_items?.[0]?.price.id,
  }
}

async function update(
  seller: Seller, id: string, change: Stripe.SubscriptionUpdateParams, key?: string,
): Promise<void> {
  await ask(seller, (stripe, options) => stripe.subscriptions.update(id, change, options), key)
}

/** Switches the renewal off in the name of `canceledBy`. Without it, on again, even if a day was chosen for its end. */
export const setRenewal = (seller: Seller, { id, endsOn }: Subscription, canceledBy?: Subscription['canceledBy']) =>
  update(seller, id, {
    ...(endsOn && !canceledBy ? { cancel_at: '' } : { cancel_at_period_end: !!canceledBy }),
    metadata: { canceledBy: canceledBy ?? '' },
  })

/**
 * The billing mode of all new subscriptions. With the newer one, a change to a plan with another period would charge
 * other sums, on other days. A subscription can be moved to the newer mode, but not back.
 */
export const billing_mode = { type: 'classic' } as const

/** Milliseconds. Charges can be postponed by two years at most. Less also works when a part of this time is over. */
const longestStep = 400 * 86_400_000

/** Returns a change that postpones a charge, by a trial. Moving the billing anchor would charge the period again. */
function trialUntil(until: Instant, paid: number, isLast: boolean) {
  const step = new Date(Date.now() + longestStep).toISOString()
  return {
    trial_end: secondsOf(until < step ? until : step),
    proration_behavior: 'none',
    // Set again, since the period now ends at another time.
    ...(isLast && { cancel_at_period_end: true }),
    metadata: { paid: String(paid), putOffUntil: until < step ? '' : until },
  } satisfies Stripe.SubscriptionUpdateParams
}

/**
 * Starts the paid time now, and charges nothing before `until`. If the subscription has ended, a new one takes its
 * place, which ends with that time. Returns the id of the running one.
 */
export async function beginService(seller: Seller, subscription: Subscription, until: Instant): Promise<string> {
  const { id, status, customer, card, price, endsWithPeriod, canceledBy = '' } = subscription
  const hasEnded = status === 'canceled'
  const { data } = await ask(seller, (stripe, options) =>
    stripe.invoices.list({ subscription: id, status: 'paid', limit: 100 }, options))
  const trial = trialUntil(until, data.reduce((cents, { total }) => cents + total, 0), hasEnded || endsWithPeriod)
  if (!hasEnded) {
    await update(seller, id, trial)
    return id
  }
  const successor = await ask(seller, (stripe, options) => stripe.subscriptions.create({
    ...trial, billing_mode, customer, default_payment_method: card, items: [{ price }],
    metadata: { ...trial.metadata, canceledBy },
  }, options), `after ${id} until ${until}`)
  return successor.id
}

/** Postpones a charge further, if it could not be postponed far enough at once. Each time creates an invoice of 0 €. */
export async function putOffFurther(seller: Seller, id: string): Promise<void> {
  const { nextCharge, periodEnd, paid = 0, endsWithPeriod } = await subscriptionOf(seller, id)
  const isNear = Date.parse(nextCharge) < Date.now() + 100 * 86_400_000
  if (isNear && nextCharge < periodEnd) await update(seller, id, trialUntil(periodEnd, paid, endsWithPeriod))
}

interface PriceChange {
  price: string
  /** The cents that the unused time is worth. The service calculates them itself, but takes a trial for unpaid. */
  unused: number
  key: string
}

/**
 * Changes the price, and charges the difference at once, in the client's absence. Changes nothing if the card is
 * refused. If the bank wants a confirmation, the service keeps the change for a day, until the client has confirmed it.
 */
export async function changePrice(
  seller: Seller, subscription: Subscription, { price, unused, key }: PriceChange,
): Promise<void> {
  const { id, item, product, status, confirmPrice, invoice = '' } = subscription
  // Ends an earlier change that still waits for its confirmation. Otherwise the client could pay for both.
  if (confirmPrice) await ask(seller, (stripe, options) => stripe.invoices.voidInvoice(invoice, {}, options))
  // The coupon has reduced the price of the period, and so this credit. It must not reduce the credit again.
  const credit = { price_data: { currency: 'eur', product, unit_amount: -unused }, discountable: false }
  const change: Stripe.SubscriptionUpdateParams = {
    items: [{ id: item, price }],
    ...(status === 'trialing'
      ? { trial_end: 'now', proration_behavior: 'none', add_invoice_items: unused ? [credit] : undefined }
      : { proration_behavior: 'always_invoice' }),
  }
  await update(seller, id, { ...change, off_session: true, payment_behavior: 'error_if_incomplete' }, key)
    .catch((error: unknown) => {
      if (!(error instanceof Rejection && needsConfirmation(error))) throw error
      return update(seller, id, { ...change, payment_behavior: 'pending_if_incomplete' }, `${key} confirmed`)
    })
}

/**
 * Voids the unpaid invoices of a subscription. Otherwise people could still pay by their links after its end, even
 * where the service has given up and calls them uncollectible.
 */
export async function voidUnpaid(seller: Seller, id: string): Promise<void> {
  const { data: newest } = await ask(seller, (stripe, options) =>
    stripe.invoices.list({ subscription: id, limit: 100 }, options))
  for (const invoice of newest.filter(({ status }) => status === 'open' || status === 'uncollectible')) {
    await ask(seller, (stripe, options) => stripe.invoices.voidInvoice(invoice.id, {}, options))
  }
}

/** Ends a subscription, unless it has ended. Cancels it last, so that a repeated call still finds a running plan. */
export async function endSubscription(seller: Seller, id: string): Promise<void> {
  await voidUnpaid(seller, id)
  const hasEnded = async () => (await subscriptionOf(seller, id)).status === 'canceled'
  if (await hasEnded()) return
  // After a lost connection the package retries the request, which is refused if the first one took effect.
  await ask(seller, (stripe, options) => stripe.subscriptions.cancel(id, {}, options))
    .catch(async (error: unknown) => {
      if (!(await hasEnded())) throw error
    })
}
