import { monthsAfter } from '@/both/payments/paidTime'
import { type Desk, Failure, invalid, newId, type Records, seconds } from './books'
import { cardFailure, cardOf, discounted, redeem, redeemedCoupon } from './catalogue'
import { addInvoice, addLine, finalise, pay, refusalOf } from './invoices'

/** Subscriptions, from their first invoice to their end. */

type Subscription = Records['subscription']
export type Line = [description: string, amount: number, discountable?: boolean]

/** Returns the period from `start`, which ends on the anchor's day even if it begins in a month without that day. */
export function periodFrom(start: number, { recurring }: Records['price'], anchor = start) {
  const first = new Date(anchor * 1000).toISOString()
  let end = start
  for (let months = 0; end <= start; months += recurring.interval_count) end = seconds(monthsAfter(first, months))
  return { current_period_start: start, current_period_end: end }
}

const lineOf = (desk: Desk, price: Records['price']): Line =>
  [desk.get('product', price.product).name, price.unit_amount]

function bill(desk: Desk, subscription: Subscription, reason: Records['invoice']['billing_reason'], lines: Line[]) {
  const { id, customer, metadata } = subscription
  const discounts = subscription.discounts.filter((each) => (desk.get('discount', each).end ?? Infinity) > desk.now)
  const parent = { subscription_details: { subscription: id, metadata: { ...metadata } } }
  const invoice = addInvoice(desk, customer, { billing_reason: reason, discounts, parent })
  for (const line of lines) addLine(desk, invoice, ...line)
  subscription.latest_invoice = invoice.id
  subscription.discounts = discounts.filter((each) => redeemedCoupon(desk, each).duration !== 'once')
  return finalise(desk, invoice)
}

/** Charges an open invoice. Returns true if nothing is left to pay. */
function collect(desk: Desk, subscription: Subscription, invoice: Records['invoice'], isOffSession = true): boolean {
  try {
    if (invoice.status === 'open') pay(desk, invoice, subscription.default_payment_method, isOffSession)
    return true
  } catch (error) {
    if (!(error instanceof Failure)) throw error
    return false
  }
}

interface Terms {
  customer: string
  card: string
  price: string
  coupon?: string
  trialEnd?: number
  metadata?: Record<string, string>
}

/** Creates a subscription. Its first invoice has still to be paid, unless it begins with a trial. */
export function subscribe(
  desk: Desk, { customer, card, coupon, trialEnd, metadata = {}, ...terms }: Terms,
): Subscription {
  const price = desk.get('price', terms.price)
  const subscription: Subscription = desk.add({
    ...desk.head('subscription', 'sub'), customer, default_payment_method: cardOf(desk, customer, card).id,
    status: 'incomplete', start_date: desk.now, billing_cycle_anchor: desk.now, trial_start: null,
    cancel_at: null, cancel_at_period_end: false, canceled_at: null, pause_collection: null,
    metadata, latest_invoice: '', discounts: redeem(desk, coupon), pending_update: null,
    items: { data: [{ id: newId('si'), price, ...periodFrom(desk.now, price) }] },
  })
  if (trialEnd) startTrial(desk, subscription, trialEnd)
  else bill(desk, subscription, 'subscription_create', [lineOf(desk, price)])
  return subscription
}

export function expectLive({ status }: Subscription): void {
  if (status === 'canceled' || status === 'incomplete_expired') {
    throw invalid('A canceled subscription cannot be updated.')
  }
}

export function setRenewal(desk: Desk, subscription: Subscription, endsWithPeriod: boolean): void {
  const { cancel_at_period_end, items: { data: [{ current_period_end }] } } = subscription
  if (endsWithPeriod || cancel_at_period_end) subscription.cancel_at = endsWithPeriod ? current_period_end : null
  subscription.cancel_at_period_end = endsWithPeriod
  subscription.canceled_at = endsWithPeriod ? desk.now : null
}

export function startTrial(desk: Desk, subscription: Subscription, end: number): void {
  if (end <= desk.now) throw invalid('Invalid timestamp: must be an integer Unix timestamp in the future.')
  if (end > desk.now + 730 * 86_400) throw invalid('Invalid timestamp: can be no more than two years in the future.')
  const [item] = subscription.items.data
  Object.assign(item, { current_period_start: desk.now, current_period_end: end })
  const trial_start = subscription.trial_start ?? desk.now
  Object.assign(subscription, { status: 'trialing', trial_start, billing_cycle_anchor: end })
  bill(desk, subscription, 'subscription_update', [['Inicio del servicio', 0]])
}

export interface Change {
  price: string
  endsTrial: boolean
  isProrated: boolean
  extras: Line[]
  isOffSession: boolean
  /** True if invoice and change wait for the customer when the card does not pay by itself. */
  waitsForCustomer: boolean
}

/** Changes the price, or nothing if the card does not pay. In a trial that goes on, nothing is charged or credited. */
export function changePrice(desk: Desk, subscription: Subscription, change: Change): void {
  const [item] = subscription.items.data
  const price = desk.get('price', change.price)
  const isTrial = subscription.status === 'trialing'
  if (isTrial && !change.endsTrial) return void (item.price = price)
  const refusal = refusalOf(desk.get('payment_method', subscription.default_payment_method), change.isOffSession)
  if (refusal && !change.waitsForCustomer) {
    const isAsking = refusal.error.code !== 'card_declined'
    throw isAsking ? cardFailure('subscription_payment_intent_requires_action', refusal.message) : refusal
  }

  const left = (item.current_period_end - desk.now) / (item.current_period_end - item.current_period_start)
  const share = ({ unit_amount }: Records['price'], discounts: string[]) =>
    Math.round(discounted(desk, unit_amount, discounts) * left)
  // The unused time is worth what was paid for it, even if the coupon was only for that payment.
  const { discounts } = desk.get('invoice', subscription.latest_invoice)
  const startsAnew = isTrial || price.recurring.interval_count !== item.price.recurring.interval_count
  const lines = [...change.extras]
  if (change.isProrated && !isTrial) lines.push(['Tiempo no usado', -share(item.price, discounts), false])
  if (startsAnew) lines.push(lineOf(desk, price))
  else if (change.isProrated) lines.push(['Tiempo restante', share(price, subscription.discounts), false])

  const changed = { ...item, price, ...(startsAnew && periodFrom(desk.now, price)) }
  subscription.pending_update = {
    expires_at: desk.now + 23 * 3600, subscription_items: [changed],
    billing_cycle_anchor: startsAnew ? desk.now : subscription.billing_cycle_anchor,
  }
  collect(desk, subscription, bill(desk, subscription, 'subscription_update', lines), change.isOffSession)
}

export function cancel(desk: Desk, subscription: Subscription): Subscription {
  expectLive(subscription)
  subscription.status = 'canceled'
  subscription.canceled_at ??= desk.now
  desk.tell('customer.subscription.deleted', subscription)
  return subscription
}

/** Ends a period. The subscription ends too, or is charged for the next period. */
export function endPeriod(desk: Desk, subscription: Subscription): void {
  expectLive(subscription)
  if (subscription.cancel_at_period_end) return void cancel(desk, subscription)
  const [item] = subscription.items.data
  Object.assign(item, periodFrom(item.current_period_end, item.price, subscription.billing_cycle_anchor))
  subscription.status = 'active'
  const invoice = bill(desk, subscription, 'subscription_cycle', [lineOf(desk, item.price)])
  if (!collect(desk, subscription, invoice)) subscription.status = 'past_due'
  desk.tell('customer.subscription.updated', subscription)
}
