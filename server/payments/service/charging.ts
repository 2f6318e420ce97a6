import { centsOf } from '@/both/payments/prices'
import type { Order } from '@/collections/orders'
import { type Instant, now } from '@/collections/types'
import { ask, cardRejection, idOf, type Rejection, type Seller, Silence, unlessMissing } from './client'
import { billing_mode } from './subscriptions'

/** The steps from a card to a paid invoice. Each that bills or moves something has a key of its order's. */

const keyOf = ({ _id }: Order, step: string) => `order ${_id} ${step}`

/** Lets a page hand a card to the service. Gives the secret for that. */
export async function openCardSetup(seller: Seller): Promise<string> {
  const { client_secret } = await ask(seller, (stripe, options) => stripe.setupIntents.create(
    { usage: 'off_session', allowed_payment_method_types: ['card'], metadata: { openedAt: now() } },
    options,
  ))
  if (!client_secret) throw new Silence()
  return client_secret
}

export interface ConfirmedCard {
  secret: string
  paymentMethod: string
  openedAt: Instant
}

export async function confirmedCard(seller: Seller, setupId: string): Promise<ConfirmedCard | undefined> {
  const setup = await ask(seller, (stripe, options) => stripe.setupIntents.retrieve(setupId, {}, options))
    .catch(unlessMissing)
  const secret = setup?.client_secret
  const paymentMethod = idOf(setup?.payment_method)
  const openedAt = setup?.metadata?.openedAt
  return setup?.status === 'succeeded' && secret && paymentMethod && openedAt
    ? { secret, paymentMethod, openedAt }
    : undefined
}

/** A trainer can delete a customer at the service. */
export async function knowsCustomer(seller: Seller, id: string): Promise<boolean> {
  const found = await ask(seller, (stripe, options) => stripe.customers.retrieve(id, {}, options)).catch(unlessMissing)
  return !!found && !found.deleted
}

/** Without a key: the service would repeat a breakdown of its own to it, and one customer too many costs nothing. */
export async function createCustomer(seller: Seller, order: Order): Promise<Pick<Order, 'customer'>> {
  const { id } = await ask(seller, (stripe, options) =>
    stripe.customers.create({ ...order.payer, preferred_locales: ['es'] }, options))
  return { customer: id }
}

export async function setCustomerEmail(seller: Seller, id: string, email: string): Promise<void> {
  await ask(seller, (stripe, options) => stripe.customers.update(id, { email }, options)).catch(unlessMissing)
}

/** None of his cards can be charged afterwards. */
export async function detachCards(seller: Seller, customer: string): Promise<void> {
  const his = await ask(seller, (stripe, options) =>
    stripe.customers.listPaymentMethods(customer, { limit: 100 }, options)).catch(unlessMissing)
  for (const { id } of his?.data ?? []) {
    await ask(seller, (stripe, options) => stripe.paymentMethods.detach(id, {}, options))
  }
}

type Drawn = Pick<Order, 'subscription' | 'invoice'>

/** Makes the invoice, for a plan with its subscription. Neither is ever charged unless `payBill` asks for it. */
export async function drawBill(seller: Seller, order: Order): Promise<Drawn> {
  const { goods, customer, paymentMethod, coupon } = order
  await ask(seller, (stripe, options) =>
    stripe.paymentMethods.attach(paymentMethod, { customer }, options), keyOf(order, 'card'))

  const terms = {
    customer,
    default_payment_method: paymentMethod,
    discounts: coupon && [{ coupon: coupon.id }],
    metadata: { order: order._id },
  }
  if (goods.kind === 'product') {
    const { id } = await ask(seller, (stripe, options) => stripe.invoices.create(
      { ...terms, currency: 'eur', auto_advance: false, pending_invoice_items_behavior: 'exclude' },
      options,
    ), keyOf(order, 'invoice'))
    return { invoice: id }
  }
  const { id, latest_invoice } = await ask(seller, (stripe, options) => stripe.subscriptions.create(
    { ...terms, billing_mode, items: [{ price: goods.stripePlan }], payment_behavior: 'default_incomplete' },
    options,
  ), keyOf(order, 'subscription'))
  return { subscription: id, invoice: idOf(latest_invoice) }
}

/** A subscription whose making was never answered. One whose first invoice is free runs without being paid. */
export async function findLostSubscription(seller: Seller, { _id, customer }: Order): Promise<Drawn> {
  const his = await ask(seller, (stripe, options) =>
    stripe.subscriptions.list({ customer, status: 'all', limit: 100 }, options)).catch(unlessMissing)
  const lost = his?.data.find(({ metadata }) => metadata.order === _id)
  return lost ? { subscription: lost.id, invoice: idOf(lost.latest_invoice) } : {}
}

/** An order's invoice, and how far its payment has come. */
export type Bill =
  | { stage: 'draft' | 'unpaid'; total: number }
  | { stage: 'confirming'; secret: string }
  | { stage: 'refused'; rejection: Rejection }
  | { stage: 'processing' | 'paid' | 'void' }

export async function billOf(seller: Seller, invoiceId: string): Promise<Bill> {
  const invoice = await ask(seller, (stripe, options) =>
    stripe.invoices.retrieve(invoiceId, { expand: ['payments.data.payment.payment_intent'] }, options))
    .catch(unlessMissing)
  // A draft is not voided, but deleted.
  if (!invoice || invoice.status === 'void') return { stage: 'void' }
  const { status, total, payments } = invoice
  if (status === 'paid') return { stage: 'paid' }
  if (status === 'draft') return { stage: 'draft', total }

  const intent = payments?.data.find(({ is_default }) => is_default)?.payment.payment_intent
  if (typeof intent !== 'object') return { stage: 'unpaid', total }
  const { client_secret: secret, last_payment_error: failure } = intent
  if (intent.status === 'requires_action' && secret) return { stage: 'confirming', secret }
  if (intent.status === 'processing' || intent.status === 'succeeded') return { stage: 'processing' }
  return failure ? { stage: 'refused', rejection: cardRejection(failure) } : { stage: 'unpaid', total }
}

/** Puts the product on its draft. */
export async function fillBill(seller: Seller, order: Order): Promise<void> {
  const { goods, customer, invoice } = order
  await ask(seller, (stripe, options) => stripe.invoiceItems.create(
    { customer, invoice, currency: 'eur', amount: centsOf(goods.price), description: goods.name },
    options,
  ), keyOf(order, 'item'))
}

/** Makes up for the cent by which the service rounds a discount otherwise than the page did. */
export async function roundBill(seller: Seller, order: Order, amount: number): Promise<void> {
  const { customer, invoice } = order
  await ask(seller, (stripe, options) => stripe.invoiceItems.create(
    { customer, invoice, currency: 'eur', amount, description: 'Redondeo', discountable: false },
    options,
  ), keyOf(order, 'rounding'))
}

export async function finaliseBill(seller: Seller, order: Order, invoiceId: string): Promise<void> {
  await ask(seller, (stripe, options) =>
    stripe.invoices.finalizeInvoice(invoiceId, { auto_advance: false }, options), keyOf(order, 'finalise'))
}

/**
 * The one step that moves money. As a charge in the buyer's absence it relies on what he has confirmed with his card a
 * moment ago; his bank may ask him again only if it is told that he is there.
 */
export async function payBill(seller: Seller, order: Order, invoiceId: string, mayAsk: boolean): Promise<void> {
  await ask(seller, (stripe, options) => stripe.invoices.pay(
    invoiceId,
    { payment_method: order.paymentMethod, off_session: !mayAsk },
    options,
  ), keyOf(order, mayAsk ? 'pay' : 'pay unasked'))
}

/** Nobody can pay it afterwards, and its subscription never runs. The service rejects this for a paid invoice. */
export async function voidBill(seller: Seller, invoiceId: string, { stage }: Bill): Promise<void> {
  if (stage === 'draft') await ask(seller, (stripe, options) => stripe.invoices.del(invoiceId, {}, options))
  else await ask(seller, (stripe, options) => stripe.invoices.voidInvoice(invoiceId, {}, options))
}
