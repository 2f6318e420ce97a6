import { z } from 'zod'
import { type AnyRecord, type Desk, invalid, type Kind } from './books'
import * as catalogue from './catalogue'
import * as invoices from './invoices'
import * as subscriptions from './subscriptions'

/** Requests about a connected account. Unknown parameters are refused, as the real service does. */

export type Endpoint<At = Desk> = (at: At, given: unknown, id: string) => object

export function endpoint<Shape extends z.ZodRawShape, At = Desk>(
  shape: Shape,
  answer: (at: At, given: z.output<z.ZodObject<Shape>>, id: string) => object,
): Endpoint<At> {
  return (at, given, id) => {
    const { data, error } = z.strictObject(shape).safeParse(given)
    if (error) throw invalid(z.prettifyError(error), 'parameter_unknown', 400, error.issues.flatMap(named).join(', '))
    return answer(at, data, id)
  }
}

const named = (issue: z.core.$ZodIssue) => (issue.code === 'unrecognized_keys' ? issue.keys : issue.path.join('.'))

export const text = z.string().min(1)
const whole = z.string().regex(/^-?\d+$/).transform(Number)
const flag = z.stringbool({ truthy: ['true'], falsy: ['false'] })
const euro = z.literal('eur')
const metadata = z.record(z.string(), z.string()).optional()
const discounts = z.tuple([z.strictObject({ coupon: text })]).optional()

const paging = {
  limit: whole.pipe(z.number().min(1).max(100)).default(10),
  starting_after: text.optional(),
  ending_before: text.optional(),
}

function page(records: AnyRecord[], { limit, starting_after, ending_before }: z.output<z.ZodObject<typeof paging>>) {
  const all = records.toReversed()
  const cursor = starting_after ?? ending_before
  const at = all.findIndex(({ id }) => id === cursor)
  if (cursor && at < 0) throw invalid(`No such object: '${cursor}'`, 'resource_missing')
  const beyond = ending_before ? all.slice(0, at) : all.slice(at + 1)
  const data = ending_before ? beyond.slice(-limit) : beyond.slice(0, limit)
  return { object: 'list', data, has_more: beyond.length > limit }
}

const listing = (kind: Kind) => endpoint(paging, (desk, given) => page(desk.all(kind), given))
const reading = (kind: Kind) => endpoint({}, (desk, _, id) => desk.get(kind, id))

function remove(desk: Desk, record: AnyRecord) {
  desk.books.records = desk.books.records.filter((each) => each !== record)
  desk.books.deleted.push(record)
  return { id: record.id, object: record.object, deleted: true }
}

export const endpoints: Record<string, Endpoint> = {
  'GET /v1/balance': endpoint({}, invoices.balance),
  'GET /v1/balance_transactions': listing('balance_transaction'),
  'GET /v1/payouts': listing('payout'),
  'GET /v1/payment_intents': listing('payment_intent'),

  'POST /v1/products': endpoint({ name: text, description: text.optional() }, (desk, { name, description }) =>
    catalogue.addProduct(desk, name, description)),
  'POST /v1/prices': endpoint(
    {
      product: text, currency: euro, unit_amount: whole,
      recurring: z.strictObject({ interval: z.literal('month'), interval_count: whole }),
    },
    (desk, { product, unit_amount, recurring }) =>
      catalogue.addPrice(desk, product, unit_amount, recurring.interval_count),
  ),

  'GET /v1/coupons': endpoint(paging, (desk, given) =>
    page(desk.all('coupon').map((each) => catalogue.checked(desk, each)), given)),
  'GET /v1/coupons/:id': endpoint({}, (desk, _, id) => catalogue.checked(desk, desk.get('coupon', id))),
  'DELETE /v1/coupons/:id': endpoint({}, (desk, _, id) => remove(desk, desk.get('coupon', id))),
  'POST /v1/coupons': endpoint({
    id: text.regex(/^[\w-]+$/), duration: z.enum(['once', 'forever', 'repeating']), currency: euro.optional(),
    percent_off: whole.optional(), amount_off: whole.optional(), duration_in_months: whole.optional(),
    redeem_by: whole.optional(), max_redemptions: whole.optional(),
  }, catalogue.addCoupon),

  'POST /v1/setup_intents': endpoint(
    { usage: z.literal('off_session'), allowed_payment_method_types: z.tuple([z.literal('card')]), metadata },
    (desk, given) => {
      if (!desk.books.chargesEnabled) throw invalid('Your account cannot currently make charges.')
      return catalogue.addSetup(desk, given.metadata)
    },
  ),
  'GET /v1/setup_intents/:id': reading('setup_intent'),
  'GET /v1/customers/:id': reading('customer'),
  'POST /v1/customers': endpoint(
    { name: text, email: text, balance: whole.optional(), preferred_locales: z.array(text) }, catalogue.addCustomer,
  ),
  'POST /v1/customers/:id': endpoint({ email: text.optional(), balance: whole.optional() }, (desk, given, id) =>
    Object.assign(desk.get('customer', id), given)),
  'GET /v1/customers/:id/payment_methods': endpoint(paging, (desk, given, id) => {
    const { id: owner } = desk.get('customer', id)
    return page(desk.all('payment_method').filter(({ customer }) => customer === owner), given)
  }),
  'POST /v1/payment_methods/:id/detach': endpoint({}, (desk, _, id) =>
    Object.assign(desk.get('payment_method', id), { customer: null })),
  'POST /v1/payment_methods/:id/attach': endpoint({ customer: text }, (desk, { customer }, id) => {
    const card = desk.get('payment_method', id)
    if ((card.customer ?? customer) !== customer) {
      throw invalid('The payment method has already been attached to a customer.')
    }
    return Object.assign(card, { customer: desk.get('customer', customer).id })
  }),

  'GET /v1/invoices': endpoint(
    { ...paging, subscription: text.optional(), status: z.literal('paid').optional() },
    (desk, { subscription, status, ...given }) => page(desk.all('invoice').filter((invoice) =>
      (!subscription || invoice.parent?.subscription_details.subscription === subscription)
      && (!status || invoice.status === status)), given),
  ),
  'GET /v1/invoices/:id': reading('invoice'),
  'POST /v1/invoices': endpoint({
    customer: text, default_payment_method: text, currency: euro, discounts, metadata,
    auto_advance: z.literal('false'), pending_invoice_items_behavior: z.literal('exclude'),
  }, (desk, { customer, ...given }) => {
    catalogue.cardOf(desk, customer, given.default_payment_method)
    const redeemed = catalogue.redeem(desk, given.discounts?.[0].coupon)
    return invoices.addInvoice(desk, customer, { metadata: given.metadata ?? {}, discounts: redeemed })
  }),
  'POST /v1/invoiceitems': endpoint(
    { customer: text, invoice: text, currency: euro, amount: whole, description: text, discountable: flag.optional() },
    (desk, { invoice, description, amount, discountable }) =>
      invoices.addLine(desk, desk.get('invoice', invoice), description, amount, discountable),
  ),
  'POST /v1/invoices/:id/finalize': endpoint({ auto_advance: z.literal('false') }, (desk, _, id) =>
    invoices.finalise(desk, desk.get('invoice', id))),
  'POST /v1/invoices/:id/pay': endpoint(
    { payment_method: text, off_session: flag.default(true) },
    (desk, { payment_method, off_session }, id) =>
      invoices.pay(desk, desk.get('invoice', id), payment_method, off_session),
  ),
  'POST /v1/invoices/:id/void': endpoint({}, (desk, _, id) => invoices.voidInvoice(desk, desk.get('invoice', id))),
  'DELETE /v1/invoices/:id': endpoint({}, (desk, _, id) => {
    invoices.expectStatus(desk.get('invoice', id), 'draft')
    return remove(desk, desk.get('invoice', id))
  }),

  'GET /v1/subscriptions': endpoint({ ...paging, customer: text, status: z.literal('all') }, (desk, given) => {
    const { id } = desk.get('customer', given.customer)
    return page(desk.all('subscription').filter(({ customer }) => customer === id), given)
  }),
  'GET /v1/subscriptions/:id': reading('subscription'),
  'DELETE /v1/subscriptions/:id': endpoint({}, (desk, _, id) =>
    subscriptions.cancel(desk, desk.get('subscription', id))),
  'POST /v1/subscriptions': endpoint({
    customer: text, default_payment_method: text, discounts, metadata,
    items: z.tuple([z.strictObject({ price: text })]),
    // The only mode that the stand-in has. The real service uses another one by default.
    billing_mode: z.strictObject({ type: z.literal('classic') }),
    payment_behavior: z.literal('default_incomplete').optional(),
    trial_end: whole.optional(),
    proration_behavior: z.literal('none').optional(),
    cancel_at_period_end: flag.default(false),
  }, (desk, { default_payment_method: card, items: [{ price }], trial_end, cancel_at_period_end, ...given }) => {
    const coupon = given.discounts?.[0].coupon
    const subscription = subscriptions.subscribe(desk, { ...given, card, price, coupon, trialEnd: trial_end })
    if (cancel_at_period_end) subscriptions.setRenewal(desk, subscription, true)
    return subscription
  }),
  'POST /v1/subscriptions/:id': endpoint({
    metadata,
    cancel_at: z.literal('').optional(),
    cancel_at_period_end: flag.optional(),
    trial_end: z.union([z.literal('now'), whole]).optional(),
    items: z.tuple([z.strictObject({ id: text, price: text })]).optional(),
    proration_behavior: z.enum(['none', 'always_invoice']).optional(),
    payment_behavior: z.enum(['error_if_incomplete', 'pending_if_incomplete']).optional(),
    off_session: flag.default(false),
    add_invoice_items: z.array(z.strictObject({
      discountable: flag.default(true),
      price_data: z.strictObject({ currency: euro, product: text, unit_amount: whole }),
    })).default([]),
  }, (desk, { cancel_at, cancel_at_period_end, trial_end, ...given }, id) => {
    const item = given.items?.[0]
    const subscription = desk.get('subscription', id)
    subscriptions.expectLive(subscription)
    if (item && item.id !== subscription.items.data[0].id) {
      throw invalid('No such subscription item.', 'resource_missing')
    }
    if (item) {
      subscriptions.changePrice(desk, subscription, {
        price: item.price,
        endsTrial: trial_end === 'now',
        isProrated: given.proration_behavior === 'always_invoice',
        extras: given.add_invoice_items
          .map(({ price_data, discountable }) => ['Ajuste', price_data.unit_amount, discountable]),
        isOffSession: given.off_session,
        waitsForCustomer: given.payment_behavior === 'pending_if_incomplete',
      })
    }
    if (typeof trial_end === 'number') subscriptions.startTrial(desk, subscription, trial_end)
    if (cancel_at === '') Object.assign(subscription, { cancel_at: null, canceled_at: null })
    if (cancel_at_period_end !== undefined) subscriptions.setRenewal(desk, subscription, cancel_at_period_end)
    const entries = Object.entries({ ...subscription.metadata, ...given.metadata })
    subscription.metadata = Object.fromEntries(entries.filter(([, value]) => value))
    desk.tell('customer.subscription.updated', subscription)
    return subscription
  }),
}

function bySecret<K extends 'setup_intent' | 'payment_intent'>(desk: Desk, kind: K, id: string, secret: string) {
  const intent = desk.get(kind, id)
  if (intent.client_secret !== secret) throw invalid('The client_secret provided does not match.')
  return intent
}

const bankAnswer = { client_secret: text, outcome: z.enum(['approved', 'denied']) }

/** Requests of the card field, with the publishable key and the secret of an intent. */
export const cardFieldEndpoints: Record<string, Endpoint> = {
  'POST /v1/setup_intents/:id/confirm': endpoint(
    { client_secret: text, payment_method_data: z.object({ card: z.object({ number: z.string() }) }) },
    (desk, { client_secret, payment_method_data: { card } }, id) =>
      catalogue.confirmSetup(desk, bySecret(desk, 'setup_intent', id, client_secret), card.number),
  ),
  'POST /v1/setup_intents/:id/authenticate': endpoint(bankAnswer, (desk, { client_secret, outcome }, id) =>
    catalogue.authenticateSetup(bySecret(desk, 'setup_intent', id, client_secret), outcome === 'approved')),
  'POST /v1/payment_intents/:id/authenticate': endpoint(bankAnswer, (desk, { client_secret, outcome }, id) =>
    invoices.authenticate(desk, bySecret(desk, 'payment_intent', id, client_secret), outcome === 'approved')),
}
