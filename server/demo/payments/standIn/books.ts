import { randomBytes } from 'node:crypto'
import type Stripe from 'stripe'

/** The data that the stand-in stores of an account. Each kind of record has some fields of the package's types. */

type Some<T extends { id: string; object: string }, K extends keyof T> =
  Pick<T, 'id' | 'object' | K> & { created: number }
/** Fields that contain the id of another record. An answer expands them if the request asks for it. */
type Linked<K extends string> = Record<K, string>

type SubscriptionItem = Pick<Stripe.SubscriptionItem, 'id' | 'current_period_start' | 'current_period_end'>
  & { price: Records['price'] }

export interface Records {
  product: Some<Stripe.Product, 'name' | 'description'>
  price: Some<Stripe.Price, 'currency'> & Linked<'product'>
    & { unit_amount: number; recurring: Pick<Stripe.Price.Recurring, 'interval' | 'interval_count'> }
  coupon: Some<Stripe.Coupon, 'name' | 'amount_off' | 'percent_off' | 'currency' | 'duration' | 'duration_in_months'
  | 'redeem_by' | 'max_redemptions' | 'times_redeemed' | 'valid'>
  discount: Some<Stripe.Discount, 'end'> & { source: Pick<Stripe.Discount.Source, 'type'> & Linked<'coupon'> }
  customer: Some<Stripe.Customer, 'name' | 'email' | 'balance'>
  payment_method: Some<Stripe.PaymentMethod, never> & { customer: string | null; card: { last4: string } }
  setup_intent: Some<Stripe.SetupIntent, 'status' | 'client_secret' | 'metadata'> & { payment_method: string | null }
  payment_intent: Some<Stripe.PaymentIntent, 'amount' | 'status' | 'description' | 'client_secret'
  | 'last_payment_error'> & Linked<'customer'> & { latest_charge: string | null }
  charge: Some<Stripe.Charge, 'amount_refunded' | 'refunded'>
  invoiceitem: Some<Stripe.InvoiceItem, 'amount' | 'description' | 'discountable'> & Linked<'invoice'>
  invoice: Some<Stripe.Invoice, 'status' | 'total' | 'number' | 'billing_reason' | 'metadata' | 'invoice_pdf'
  | 'hosted_invoice_url'>
  & Linked<'customer'> & {
    discounts: string[]
    parent: { subscription_details: { metadata: Stripe.Metadata; subscription: string } } | null
    payments: { data: (Pick<Stripe.InvoicePayment, 'is_default'> & { payment: Linked<'payment_intent'> })[] }
  }
  subscription: Some<Stripe.Subscription, 'status' | 'start_date' | 'billing_cycle_anchor' | 'trial_start'
  | 'cancel_at' | 'cancel_at_period_end' | 'canceled_at' | 'pause_collection' | 'metadata'>
  & Linked<'customer' | 'default_payment_method' | 'latest_invoice'> & {
    discounts: string[]
    items: { data: [SubscriptionItem] }
    pending_update: Pick<Stripe.Subscription.PendingUpdate, 'expires_at' | 'billing_cycle_anchor'>
      & { subscription_items: [SubscriptionItem] } | null
  }
  balance_transaction: Some<Stripe.BalanceTransaction, 'type' | 'reporting_category' | 'amount' | 'fee' | 'net'
  | 'description' | 'available_on'>
  payout: Some<Stripe.Payout, 'amount' | 'status' | 'arrival_date'>
}

export type Kind = keyof Records
export type AnyRecord = Records[Kind]

/** Money that was charged to a card. */
export interface Charge {
  amount: number
  customer: string
  invoice: string
}

export interface Books {
  account: string
  chargesEnabled: boolean
  /** True while the platform may act for the account. */
  isAuthorised: boolean
  /** All records, the oldest first. */
  records: AnyRecord[]
  /** Deleted coupons, which discounts still refer to. */
  deleted: AnyRecord[]
  ledger: Charge[]
}

/** An error that the service answers with. */
export class Failure extends Error {
  constructor(
    readonly status: number, readonly error: { type: string; code?: string; message: string; param?: string },
  ) {
    super(error.message)
  }
}

export const invalid = (message: string, code?: string, status = 400, param?: string) =>
  new Failure(status, { type: 'invalid_request_error', code, message, param })

export const newId = (prefix: string) => `${prefix}_${randomBytes(10).toString('hex')}`
export const secretOf = (id: string) => `${id}_${newId('secret')}`
export const seconds = (instant: string | number = Date.now()) => Math.floor(new Date(instant).getTime() / 1000)

/** Access to the data of one account, at one point in time. */
export class Desk {
  constructor(
    readonly books: Books,
    readonly now: number = seconds(),
    readonly tell: (event: Stripe.Event.Type, about: object) => void = () => {},
  ) {}

  all<K extends Kind>(kind: K, among = this.books.records): Records[K][] {
    return among.filter((record): record is Records[K] => record.object === kind)
  }

  get<K extends Kind>(kind: K, id: string, among = this.books.records): Records[K] {
    const found = this.all(kind, among).find((record) => record.id === id)
    if (!found) throw invalid(`No such ${kind}: '${id}'`, 'resource_missing', 404)
    return found
  }

  add<R extends AnyRecord>(record: R): R {
    this.books.records.push(record)
    return record
  }

  /** Returns the fields with which every record begins. */
  head<K extends Kind>(object: K, prefix: string) {
    return { id: newId(prefix), object, created: this.now }
  }
}
