import type Stripe from 'stripe'
import { entriesOnPage } from '@/both/payments/books'
import type { Balance, BalanceTransaction, Invoice, Payment, Payout } from '@/collections/payments'
import { ask, idOf, type Seller } from './client'

/** Reads what has happened on an account, the newest first, with the fields that the screens need. */

const pageAfter = (last?: string) => ({ limit: entriesOnPage, ...(last && { starting_after: last }) })
const invoicesOnPage = 15

/** Translations of texts that the service writes itself, in English. */
const descriptions: Record<string, string> = {
  'Subscription update': 'Cuota de suscripción',
  'Payment for Invoice': 'Producto de pago puntual',
  'STRIPE PAYOUT': 'Transferencia a tu banco',
}
const described = (text: string | null) => (text ? descriptions[text] ?? text : '')

/** Texts for everything but charges and payouts, by the service's category: its own texts for these contain codes. */
const movements: Record<string, string> = {
  refund: 'Devolución',
  refund_failure: 'Devolución fallida',
  dispute: 'Disputa de un cliente con su banco',
  dispute_reversal: 'Disputa ganada',
  payout_reversal: 'Transferencia devuelta por tu banco',
  fee: 'Comisión del servicio de pagos',
}

export async function balanceOf(seller: Seller): Promise<Balance> {
  const { available, pending } = await ask(seller, (stripe, options) => stripe.balance.retrieve({}, options))
  const euros = (funds: { amount: number; currency: string }[]) =>
    [{ amount: funds.find(({ currency }) => currency === 'eur')?.amount ?? 0 }]
  return { available: euros(available), pending: euros(pending) }
}

export async function transactionsOf(seller: Seller, last?: string): Promise<BalanceTransaction[]> {
  const { data } = await ask(seller, (stripe, options) => stripe.balanceTransactions.list(pageAfter(last), options))
  return data.map(({ id, created, type, net, amount, fee, description, reporting_category }) =>
    ({ id, created, type, net, amount, fee, description: movements[reporting_category] ?? described(description) }))
}

export async function payoutsOf(seller: Seller, last?: string): Promise<Payout[]> {
  const { data } = await ask(seller, (stripe, options) => stripe.payouts.list(pageAfter(last), options))
  return data.map(({ id, amount, status, created, arrival_date }) => ({ id, amount, status, created, arrival_date }))
}

export async function paymentsOf(seller: Seller, last?: string): Promise<Payment[]> {
  const { data } = await ask(seller, (stripe, options) =>
    stripe.paymentIntents.list({ ...pageAfter(last), expand: ['data.latest_charge'] }, options))
  return data.map(({ id, amount, status, latest_charge: charge, description, customer, created }) => ({
    id, amount, created,
    status: (typeof charge === 'object' && refundOf(charge)) || status,
    description: described(description),
    customer: idOf(customer),
  }))
}

/** Returns the status of a payment that was refunded: the service still calls it a success. */
const refundOf = (charge: Stripe.Charge | null) =>
  charge?.amount_refunded ? (charge.refunded ? 'refunded' : 'partly_refunded') : undefined

/** Returns the newest page of invoices, or the one next to an invoice. `has_more` always means older ones. */
export async function invoicesOf(
  seller: Seller,
  beside: { starting_after?: string; ending_before?: string },
): Promise<{ data: Invoice[]; has_more: boolean }> {
  const page = await ask(seller, (stripe, options) =>
    stripe.invoices.list({ limit: invoicesOnPage, ...beside }, options))
  const data = page.data.map(({ id, total, status, number, invoice_pdf, customer, created }) => ({
    id, total, created,
    status: status ?? 'draft',
    number: number ?? undefined,
    invoice_pdf: invoice_pdf ?? undefined,
    customer: idOf(customer),
  }))
  return { data, has_more: beside.ending_before ? data.length > 0 : page.has_more }
}
