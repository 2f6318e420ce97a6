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
  /** When the service charges it, before the end of a period that is longer than a charge can be put off at once. */
  nextCharge: Instant
  /** Until when it is paid without a gap since its start. */
  paidUntil: Instant
  /** When the service began, which put off the next charge, and the cents that were paid for the time until then. */
  serviceStart?: Instant
  paid?: number
  /** Whom it charges, and on which card. */
  customer: string
  card?: string
  endsWithPeriod: boolean
  /** When it ends, if its seller has chosen a day for that. */
  endsOn?: Instant
  /** Its seller lets nothing be charged for now. */
  isPaused: boolean
  canceledAt?: Instant
  canceledBy?: ClientSubscription['canceledBy']
  /** Its newest invoice, and whether that is of a renewal. */
  invoice?: string
  isRenewed: boolean
  /** A renewal's charge is still to come: the service lets its invoice lie for an hour first. */
  isAwaitingCharge: boolean
  /** Where its owner pays a renewal that his card has not paid, or confirms a change of price, and to which price. */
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
    stripe.subscriptions.retrieve(id, { expand: ['discounts.source.coupon', 'latest_invoice'] }, options))
  const { items: { data: [item] }, discounts: [discount], latest_invoice: invoice, trial_start, canceled_at } = found
  if (!item) throw new Silence()
  const coupon = typeof discount === 'object' ? discount.source.coupon : null
  const newest = typeof invoice === 'object' ? invoice : undefined
  const [periodStart, itemEnd] = [instantOf(item.current_period_start), instantOf(item.current_period_end)]
  const isPaid = newest?.status === 'paid' || newest?.billing_reason === 'subscription_update'
  const isRenewed = newest?.billing_reason === 'subscription_cycle'
  // What a bank wants confirmed the service does not try again by itself.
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
    customer: idOf(found.customer) ?? '',
    card: idOf(found.default_payment_method),
    endsWithPeriod: found.cancel_at_period_end || (!!endsOn && endsOn <= periodEnd),
    endsOn,
    isPaused: !!found.pause_collection,
    canceledAt: canceled_at ? instantOf(canceled_at) : undefined,
    canceledBy: (['Cliente', 'Entrenador'] as const).find((who) => who === canceledBy),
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

/** Switches the renewal off in somebody's name, or without one on again, also where a day was chosen for its end. */
export const setRenewal = (seller: Seller, { id, endsOn }: Subscription, canceledBy?: Subscription['canceledBy']) =>
  update(seller, id, {
    ...(endsOn && !canceledBy ? { cancel_at: '' } : { cancel_at_period_end: !!canceledBy }),
    metadata: { canceledBy: canceledBy ?? '' },
  })

/**
 * For every subscription that is made. Otherwise a change to a plan with another period charges other sums, on other
 * days. Only the way from here to the service's newer mode is open, not the one back.
 */
export const billing_mode = { type: 'classic' } as const

/** The service puts off a charge by two years at most. A shorter step also fits where a part of them is over. */
const longestStep = 400 * 86_400_000

/** By a trial: to move the billing anchor instead would charge the period a second time. */
function trialUntil(until: Instant, paid: number, isLast: boolean) {
  const step = new Date(Date.now() + longestStep).toISOString()
  return {
    trial_end: secondsOf(until < step ? until : step),
    proration_behavior: 'none',
    // Said again, as the period now ends at another time.
    ...(isLast && { cancel_at_period_end: true }),
    metadata: { paid: String(paid), putOffUntil: until < step ? '' : until },
  } satisfies Stripe.SubscriptionUpdateParams
}

/**
 * Lets the time that is paid begin now, and charges nothing before `until`. A subscription that has ended is followed
 * by one that ends with that time. Gives the id of the one that runs.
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

/** Goes on putting off a charge that could not be put off far enough at once. Each time leaves an invoice of 0 €. */
export async function putOffFurther(seller: Seller, id: string): Promise<void> {
  const { nextCharge, periodEnd, paid = 0, endsWithPeriod } = await subscriptionOf(seller, id)
  const isNear = Date.parse(nextCharge) < Date.now() + 100 * 86_400_000
  if (isNear && nextCharge < periodEnd) await update(seller, id, trialUntil(periodEnd, paid, endsWithPeriod))
}

interface PriceChange {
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
  const { id, item, product, status, confirmPrice, invoice = '' } = subscription
  // Otherwise he could pay for a change that still waits for him, and for this one too.
  if (confirmPrice) await ask(seller, (stripe, options) => stripe.invoices.voidInvoice(invoice, {}, options))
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

/**
 * The link of an invoice would go on taking money after the end, also where the service has given up the card, and
 * calls the invoice uncollectible.
 */
export async function voidUnpaid(seller: Seller, id: string): Promise<void> {
  const { data: newest } = await ask(seller, (stripe, options) =>
    stripe.invoices.list({ subscription: id, limit: 100 }, options))
  for (const invoice of newest.filter(({ status }) => status === 'open' || status === 'uncollectible')) {
    await ask(seller, (stripe, options) => stripe.invoices.voidInvoice(invoice.id, {}, options))
  }
}

/** Ends it now, unless it has ended. That comes last, so that whoever has to ask again still finds a running plan. */
export async function endSubscription(seller: Seller, id: string): Promise<void> {
  await voidUnpaid(seller, id)
  const hasEnded = async () => (await subscriptionOf(seller, id)).status === 'canceled'
  if (await hasEnded()) return
  // After a cut line the package asks again, and is refused what has just been done.
  await ask(seller, (stripe, options) => stripe.subscriptions.cancel(id, {}, options))
    .catch(async (error: unknown) => {
      if (!(await hasEnded())) throw error
    })
}
