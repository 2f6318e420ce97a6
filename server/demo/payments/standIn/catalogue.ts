import { type Desk, Failure, invalid, type Records, secretOf } from './books'
import { kindOf, testCards } from './cards'

/** Records that exist before anything is charged: prices, coupons, customers and their cards. */

export const addProduct = (desk: Desk, name: string, description?: string): Records['product'] =>
  desk.add({ ...desk.head('product', 'prod'), name, description: description ?? null })

export const addPrice = (desk: Desk, product: string, unit_amount: number, months: number): Records['price'] =>
  desk.add({
    ...desk.head('price', 'price'), product: desk.get('product', product).id, unit_amount,
    currency: 'eur', recurring: { interval: 'month', interval_count: months },
  })

type CouponTerms = Pick<Records['coupon'], 'id' | 'duration'> & Partial<Records['coupon']>

export function addCoupon(desk: Desk, terms: CouponTerms): Records['coupon'] {
  if (desk.all('coupon').some(({ id }) => id === terms.id)) {
    throw invalid('Coupon already exists.', 'resource_already_exists')
  }
  if (!terms.amount_off === !terms.percent_off) throw invalid('Must provide either percent_off or amount_off.')
  if (terms.amount_off && !terms.currency) throw invalid('You must pass currency when passing amount_off.')
  if ((terms.duration === 'repeating') !== !!terms.duration_in_months) throw invalid('Invalid duration_in_months.')
  return desk.add({
    ...desk.head('coupon', ''), name: null, amount_off: null, percent_off: null, currency: null,
    duration_in_months: null, redeem_by: null, max_redemptions: null, times_redeemed: 0, valid: true, ...terms,
  })
}

export function checked(desk: Desk, coupon: Records['coupon']): Records['coupon'] {
  const { redeem_by, times_redeemed, max_redemptions } = coupon
  coupon.valid = desk.now < (redeem_by ?? Infinity) && times_redeemed < (max_redemptions ?? Infinity)
  return coupon
}

/** Redeems a coupon, and returns its discount. The coupon counts as used even if nothing is paid. */
export function redeem(desk: Desk, code?: string): string[] {
  if (code === undefined) return []
  const coupon = checked(desk, desk.get('coupon', code))
  if (!coupon.valid) throw invalid(`Coupon expired: ${code}`, 'coupon_expired')
  coupon.times_redeemed++
  const end = coupon.duration_in_months && desk.now + coupon.duration_in_months * 28 * 86_400
  return [desk.add({ ...desk.head('discount', 'di'), end, source: { type: 'coupon', coupon: code } }).id]
}

export const redeemedCoupon = (desk: Desk, discount: string): Records['coupon'] =>
  desk.get('coupon', desk.get('discount', discount).source.coupon, [...desk.books.records, ...desk.books.deleted])

export function discounted(desk: Desk, cents: number, [discount]: string[]): number {
  if (!discount) return cents
  const { amount_off, percent_off } = redeemedCoupon(desk, discount)
  return Math.max(cents - (amount_off ?? Math.round((cents * (percent_off ?? 0)) / 100)), 0)
}

export const addCustomer = (
  desk: Desk, { name, email, balance = 0 }: { name?: string; email?: string; balance?: number },
): Records['customer'] =>
  desk.add({ ...desk.head('customer', 'cus'), name: name ?? null, email: email ?? null, balance })

/** An error about a card. The page shows its message as it is, so what buyers can see is in their language. */
export const cardFailure = (code: string, message: string) => new Failure(402, { type: 'card_error', code, message })
export const unexpected = (intent: 'setup_intent' | 'payment_intent') =>
  invalid('Se ha producido un error de procesamiento.', `${intent}_unexpected_state`)
export const unconfirmed = (intent: 'setup_intent' | 'payment_intent') =>
  invalid('No hemos podido autenticar tu método de pago.', `${intent}_authentication_failure`)
export const declined = () => cardFailure('card_declined', 'Tu tarjeta ha sido rechazada.')

export function addCard(desk: Desk, number: string, customer: string | null = null): Records['payment_method'] {
  if (!Object.values<string>(testCards).includes(number)) {
    throw cardFailure('incorrect_number', 'El número de tu tarjeta no es válido.')
  }
  if (number === testCards.refusedAtOnce) throw declined()
  return desk.add({ ...desk.head('payment_method', 'pm'), customer, card: { last4: number.slice(-4) } })
}

export function addSetup(desk: Desk, metadata: Record<string, string> = {}): Records['setup_intent'] {
  const head = desk.head('setup_intent', 'seti')
  return desk.add({
    ...head, status: 'requires_payment_method', client_secret: secretOf(head.id), payment_method: null, metadata,
  })
}

export function confirmSetup(desk: Desk, setup: Records['setup_intent'], number: string): Records['setup_intent'] {
  if (setup.status === 'succeeded') throw unexpected('setup_intent')
  const card = addCard(desk, number.replace(/\s/g, ''))
  setup.payment_method = card.id
  setup.status = kindOf(card)?.startsWith('asks') ? 'requires_action' : 'succeeded'
  return setup
}

/** Applies the buyer's answer to the bank's question whether the card is theirs. */
export function authenticateSetup(setup: Records['setup_intent'], isApproved: boolean): Records['setup_intent'] {
  if (setup.status !== 'requires_action') throw unexpected('setup_intent')
  if (!isApproved) {
    Object.assign(setup, { status: 'requires_payment_method', payment_method: null })
    throw unconfirmed('setup_intent')
  }
  setup.status = 'succeeded'
  return setup
}

export function cardOf(desk: Desk, customer: string, id: string): Records['payment_method'] {
  const card = desk.get('payment_method', id)
  if (card.customer !== customer) throw invalid('The payment method must be attached to the customer.')
  return card
}
