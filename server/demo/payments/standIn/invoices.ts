import { type Desk, type Failure, invalid, type Records, secretOf } from './books'
import { kindOf } from './cards'
import { cardFailure, cardOf, declined, discounted, unconfirmed, unexpected } from './catalogue'

/** Invoices, and the money that their payments move. */

type Invoice = Records['invoice']

const day = 86_400

export const addInvoice = (desk: Desk, customer: string, fields: Partial<Invoice> = {}): Invoice =>
  desk.add({
    ...desk.head('invoice', 'in'), customer: desk.get('customer', customer).id, status: 'draft', total: 0,
    number: null, invoice_pdf: null, hosted_invoice_url: null,
    billing_reason: 'manual', metadata: {}, discounts: [], parent: null,
    payments: { data: [] }, ...fields,
  })

export const linesOf = (desk: Desk, { id }: Invoice) => desk.all('invoiceitem').filter(({ invoice }) => invoice === id)

export function addLine(desk: Desk, invoice: Invoice, description: string, amount: number, discountable = amount >= 0) {
  expectStatus(invoice, 'draft')
  const line = desk.add({ ...desk.head('invoiceitem', 'ii'), invoice: invoice.id, description, amount, discountable })
  const sum = (isDiscountable: boolean) => linesOf(desk, invoice)
    .reduce((cents, each) => cents + (each.discountable === isDiscountable ? each.amount : 0), 0)
  invoice.total = discounted(desk, sum(true), invoice.discounts) + sum(false)
  return line
}

export function expectStatus(invoice: Invoice, ...allowed: Invoice['status'][]): void {
  if (!allowed.includes(invoice.status)) throw invalid(`This invoice is ${invoice.status}.`)
}

const descriptions: Record<string, string> = {
  manual: 'Payment for Invoice', subscription_create: 'Subscription creation',
}

/**
 * Finalises an invoice. The customer's credit, a negative balance, pays first. Less than 50 cents cannot be charged to
 * a card, and is added to the next invoice.
 */
export function finalise(desk: Desk, invoice: Invoice): Invoice {
  expectStatus(invoice, 'draft')
  const count = desk.all('invoice').filter(({ number }) => number).length + 1
  invoice.status = 'open'
  invoice.number = `${desk.books.account.slice(-8).toUpperCase()}-${String(count).padStart(4, '0')}`
  invoice.invoice_pdf = `/documents/${invoice.id}?account=${desk.books.account}`
  invoice.hosted_invoice_url = `/invoices/${invoice.id}?account=${desk.books.account}`
  const customer = desk.get('customer', invoice.customer)
  const due = invoice.total + customer.balance
  customer.balance = due < 50 ? due : 0
  if (due < 50) return markPaid(desk, invoice)

  const head = desk.head('payment_intent', 'pi')
  desk.add({
    ...head, amount: due, customer: invoice.customer, status: 'requires_payment_method',
    description: descriptions[invoice.billing_reason ?? ''] ?? 'Subscription update',
    client_secret: secretOf(head.id), last_payment_error: null, latest_charge: null,
  })
  invoice.payments.data.push({ is_default: true, payment: { payment_intent: head.id } })
  return invoice
}

const intentOf = (desk: Desk, { payments }: Invoice) =>
  desk.get('payment_intent', payments.data[0]?.payment.payment_intent ?? '')

const subscriptionOf = (desk: Desk, { parent }: Invoice) =>
  parent ? desk.get('subscription', parent.subscription_details.subscription) : undefined

const mustConfirm = 'invoice_payment_intent_requires_action'

/**
 * Returns why a card does not pay by itself, if so. The bank of an `asksOnce` card asks only a customer who is there.
 */
export function refusalOf(card: Records['payment_method'], isOffSession: boolean): Failure | undefined {
  const kind = kindOf(card)
  if (kind === 'pays' || (kind === 'asksOnce' && isOffSession)) return undefined
  if (kind !== 'asksOnce' && kind !== 'asksTheBank') return declined()
  const code = isOffSession ? 'authentication_required' : mustConfirm
  return cardFailure(code, 'This payment requires additional user action.')
}

export function pay(desk: Desk, invoice: Invoice, paymentMethod: string, isOffSession = true): Invoice {
  expectStatus(invoice, 'open')
  const refusal = refusalOf(cardOf(desk, invoice.customer, paymentMethod), isOffSession)
  if (!refusal) return charge(desk, invoice)
  if (refusal.error.code === mustConfirm) {
    Object.assign(intentOf(desk, invoice), { status: 'requires_action', last_payment_error: null })
    desk.tell('invoice.payment_action_required', invoice)
  } else {
    fail(desk, invoice, refusal)
  }
  throw refusal
}

/** Applies the buyer's answer to the bank's question about a payment. */
export function authenticate(desk: Desk, intent: Records['payment_intent'], isApproved: boolean) {
  const invoice = desk.all('invoice').find(({ payments }) => payments.data[0]?.payment.payment_intent === intent.id)
  if (!invoice || intent.status !== 'requires_action') throw unexpected('payment_intent')
  if (!isApproved) {
    const failure = unconfirmed('payment_intent')
    fail(desk, invoice, failure)
    throw failure
  }
  charge(desk, invoice)
  return intent
}

function fail(desk: Desk, invoice: Invoice, { error: { code } }: Failure): void {
  const intent = intentOf(desk, invoice)
  intent.status = 'requires_payment_method'
  intent.last_payment_error = { type: 'card_error', code }
  desk.tell('invoice.payment_failed', invoice)
}

/** Charges the card. If the bank wanted a confirmation, the customer has given it. */
export function charge(desk: Desk, invoice: Invoice): Invoice {
  const intent = intentOf(desk, invoice)
  const { amount, customer, description } = intent
  const fee = Math.round(amount * 0.015) + 25
  const { id } = desk.add({ ...desk.head('charge', 'ch'), amount_refunded: 0, refunded: false })
  Object.assign(intent, { status: 'succeeded', last_payment_error: null, latest_charge: id })
  desk.books.ledger.push({ amount, customer, invoice: invoice.id })
  desk.add({
    ...desk.head('balance_transaction', 'txn'), type: 'charge', reporting_category: 'charge',
    amount, fee, net: amount - fee, description,
    available_on: desk.now + 3 * day,
  })
  return markPaid(desk, invoice)
}

function markPaid(desk: Desk, invoice: Invoice): Invoice {
  invoice.status = 'paid'
  desk.tell('invoice.paid', invoice)
  const subscription = subscriptionOf(desk, invoice)
  const { status, pending_update } = subscription ?? {}
  if (subscription && (pending_update || status === 'incomplete' || status === 'past_due')) {
    const { subscription_items: [changed] = [], billing_cycle_anchor = subscription.billing_cycle_anchor } =
      pending_update ?? {}
    Object.assign(subscription.items.data[0], changed)
    Object.assign(subscription, { status: 'active', pending_update: null, billing_cycle_anchor })
    desk.tell('customer.subscription.updated', subscription)
  }
  return invoice
}

export function voidInvoice(desk: Desk, invoice: Invoice): Invoice {
  expectStatus(invoice, 'open', 'uncollectible')
  invoice.status = 'void'
  const intent = intentOf(desk, invoice)
  intent.status = 'canceled'
  // Returns the credit that has paid a part of the invoice.
  desk.get('customer', invoice.customer).balance += intent.amount - invoice.total
  desk.tell('invoice.voided', invoice)
  const subscription = subscriptionOf(desk, invoice)
  if (subscription) subscription.pending_update = null
  if (subscription?.status === 'incomplete') {
    subscription.status = 'incomplete_expired'
    desk.tell('customer.subscription.updated', subscription)
  }
  return invoice
}

export function balance(desk: Desk) {
  const funds = (isAvailable: boolean) => [{
    currency: 'eur',
    amount: desk.all('balance_transaction')
      .reduce((cents, { net, available_on }) => cents + ((available_on <= desk.now) === isAvailable ? net : 0), 0),
  }]
  return { object: 'balance', available: funds(true), pending: funds(false) }
}

/** Sends the available balance to the bank, where it arrives some days later. */
export function payOut(desk: Desk): void {
  const amount = balance(desk).available[0]?.amount ?? 0
  if (amount <= 0) return
  const arrival_date = desk.now + 4 * day
  const status = arrival_date * 1000 < Date.now() ? 'paid' : 'in_transit'
  desk.add({ ...desk.head('payout', 'po'), amount, arrival_date, status })
  desk.add({
    ...desk.head('balance_transaction', 'txn'), type: 'payout', reporting_category: 'payout',
    amount: -amount, fee: 0, net: -amount,
    description: 'STRIPE PAYOUT', available_on: desk.now,
  })
}
