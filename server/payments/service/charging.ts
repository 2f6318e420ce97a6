import { centsOf } from '@/both/payments/prices'
import type { Order } from '@/collections/orders'
import { type Instant, now } from '@/collections/types'
import { ask, cardRejection, idOf, NoAnswer, type Rejection, type Seller, unlessMissing } from './client'
import { billing_mode } from './subscriptions'

/** The steps from a card to a paid invoice. Each that bills or moves something has an idempotency key of its order. */

const keyOf = ({ _id }: Order, step: string) => `order ${_id} ${step}`

/** Opens a card set-up. Returns the secret with which a page can send a card to the service. */
export async function openCardSetup(seller: Seller): Promise<string> {
  const { client_secret } = await ask(seller, (stripe, options) => stripe.setupIntents.create(
    { usage: 'off_session', allowed_payment_method_types: ['card'], metadata: { openedAt: now() } },
    options,
  ))
  if (!client_secret) throw new NoAnswer()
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

/** Returns whether the customer still exists, since a trainer can delete one at the service. */
export async function knowsCustomer(seller: Seller, id: string): Promise<boolean> {
  const found = await ask(seller, (stripe, options) => stripe.customers.retrieve(id, {}, options)).catch(unlessMissing)
  return !!found && !found.deleted
}

/** Uses no idempotency key: the service would repeat an internal error for it. A second customer costs nothing. */
export async function createCustomer(seller: Seller, order: Order): Promise<Pick<Order, 'customer'>> {
  const { id } = await ask(seller, (stripe, options) =>
    stripe.customers.create({ ...order.payer, preferred_locales: ['es'] }, options))
  return { customer: id }
}

/** Changes a customer's address, or the balance, which is negative for a credit. */
export async function updateCustomer(
  seller: Seller, id: string, change: { email: string } | { balance: number },
): Promise<void> {
  await ask(seller, (stripe, options) => stripe.customers.update(id, change, options)).catch(unlessMissing)
}

/** Deletes a customer's cards at the service, so that none can be charged afterwards. */
export async function detachCards(seller: Seller, customer: string): Promise<void> {
  const his = await ask(seller, (stripe, options) =>
    stripe.customers.listPaymentMethods(customer, { limit: 100 }, options)).catch(unlessMissing)
  for (const { id } of his?.data ?? []) {
    await ask(seller, (stripe, options) => stripe.paymentMethods.detach(id, {}, options))
  }
}

type Created = Pick<Order, 'subscription' | 'invoice'>

/** Creates the invoice, and for a plan its subscription. Neither is ever charged before `payInvoice`. */
export async function createInvoice(seller: Seller, order: Order): Promise<Created> {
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

/** Finds a subscription whose creation was never answered. If its first invoice is free, it runs without being paid. */
export async function findLostSubscription(seller: Seller, { _id, customer }: Order): Promise<Created> {
  const his = await ask(seller, (stripe, options) =>
    stripe.subscriptions.list({ customer, status: 'all', limit: 100 }, options)).catch(unlessMissing)
  const lost = his?.data.find(({ metadata }) => metadata.order === _id)
  return lost ? { subscription: lost.id, invoice: idOf(lost.latest_invoice) } : {}
}

/** The state of an order's invoice and of its payment. */
export type InvoiceState =
  | { stage: 'draft' | 'unpaid'; total: number }
  | { stage: 'confirming'; secret: string }
  | { stage: 'refused'; rejection: Rejection }
  | { stage: 'processing' | 'paid' | 'void' }

export async function invoiceState(seller: Seller, invoiceId: string): Promise<InvoiceState> {
  const invoice = await ask(seller, (stripe, options) =>
    stripe.invoices.retrieve(invoiceId, { expand: ['payments.data.payment.payment_intent'] }, options))
    .catch(unlessMissing)
  // A missing invoice was a draft: these are deleted, and not voided.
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

/** Adds the product to the draft of its invoice. */
export async function addProduct(seller: Seller, order: Order): Promise<void> {
  const { goods, customer, invoice } = order
  await ask(seller, (stripe, options) => stripe.invoiceItems.create(
    { customer, invoice, currency: 'eur', amount: centsOf(goods.price), description: goods.name },
    options,
  ), keyOf(order, 'item'))
}

/** Adds or takes off the cent by which the service rounds a discount differently from the page. */
export async function roundInvoice(seller: Seller, order: Order, amount: number): Promise<void> {
  const { customer, invoice } = order
  await ask(seller, (stripe, options) => stripe.invoiceItems.create(
    { customer, invoice, currency: 'eur', amount, description: 'Redondeo', discountable: false },
    options,
  ), keyOf(order, 'rounding'))
}

export async function finaliseInvoice(seller: Seller, order: Order, invoiceId: string): Promise<void> {
  await ask(seller, (stripe, options) =>
    stripe.invoices.finalizeInvoice(invoiceId, { auto_advance: false }, options), keyOf(order, 'finalise'))
}

/**
 * Charges the card, the only step that moves money. Without `mayAsk` the buyer counts as absent, which relies on the
 * confirmation of the card a moment ago. Only with it does the bank know that the buyer is there, and may ask again.
 */
export async function payInvoice(seller: Seller, order: Order, invoiceId: string, mayAsk: boolean): Promise<void> {
  await ask(seller, (stripe, options) => stripe.invoices.pay(
    invoiceId,
    { payment_method: order.paymentMethod, off_session: !mayAsk },
    options,
  ), keyOf(order, mayAsk ? 'pay' : 'pay unasked'))
}

/** Voids an invoice: nobody can pay it, and its subscription never runs. The service rejects this for a paid one. */
export async function voidInvoice(seller: Seller, invoiceId: string, { stage }: InvoiceState): Promise<void> {
  if (stage === 'draft') await ask(seller, (stripe, options) => stripe.invoices.del(invoiceId, {}, options))
  else await ask(seller, (stripe, options) => stripe.invoices.voidInvoice(invoiceId, {}, options))
}
