import type { Coupon } from '@/collections/payments'

/** Calculates prices. Pages show these figures, and the server charges them. */

type Discount = Pick<Coupon, 'amount_off' | 'percent_off'>

export const centsOf = (euros: number | string): number => Math.round(Number(euros) * 100)

/** True for euros with a decimal point, from 0 to the most that a card can be charged. */
export const isPrice = (typed: string) => /^(\d{1,6}(\.\d{1,2})?|\.\d{1,2})$/.test(typed)
export const priceRule = 'El precio debe estar entre 0 y 999.999 €, con dos decimales como mucho.'

/** Cents. The payment service charges no less, but would add a smaller sum to the buyer's next invoice. */
const leastCharge = 50
/** True for cents that can be paid by card, and for 0: what is free is not charged. */
export const isPayable = (cents: number) => cents === 0 || cents >= leastCharge
export const payableRule = 'Con tarjeta no se puede pagar menos de 0,50 €.'

/** Months. The start of a service postpones the next charge, which the payment service allows for two years at most. */
export const longestPeriod = 24

/** Returns the cents of a plan's first charge. Half a cent is rounded up. */
export function planCents(price: number, { amount_off, percent_off = 0 }: Discount = {}): number {
  const cents = centsOf(price)
  return Math.max(amount_off ? cents - amount_off : Math.round((cents * (100 - percent_off)) / 100), 0)
}

/** Returns the euros that a product costs, with two decimals, rounded as by `toFixed`: 15 % off 49.90 is 42.41. */
export function productPrice(price: string, { amount_off, percent_off = 0 }: Discount = {}): string {
  const euros = amount_off ? Number(price) - amount_off / 100 : Number(price) * (1 - percent_off / 100)
  return Math.max(euros, 0).toFixed(2)
}

/** True for a text that the payment service accepts as the id of a coupon. */
export const isCouponCode = (code: string) => /^[\w-]{1,100}$/.test(code)
export const couponCodeRule = 'El nombre del cupón solo admite letras sin tilde, cifras y guiones.'
