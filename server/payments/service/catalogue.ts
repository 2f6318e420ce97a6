import type Stripe from 'stripe'
import { centsOf, couponCodeRule, isCouponCode } from '@/both/payments/prices'
import { Refusal } from '@/both/platform/caller'
import type { Coupon, SubscriptionPlan } from '@/collections/payments'
import { ask, Rejection, type Seller, unlessMissing } from './client'

/** The plans and the coupons of an account. */

export async function createPlan(
  seller: Seller,
  { name, description, price, frecuency }: Omit<SubscriptionPlan, 'stripePlan' | 'stripeProduct'>,
  key: string,
): Promise<Pick<SubscriptionPlan, 'stripePlan' | 'stripeProduct'>> {
  const product = await ask(seller, (stripe, options) =>
    stripe.products.create({ name, description }, options), `plan ${key} product`)
  const recurring = await ask(seller, (stripe, options) => stripe.prices.create({
    product: product.id,
    currency: 'eur',
    unit_amount: centsOf(price),
    recurring: { interval: 'month', interval_count: Number(frecuency) },
  }, options), `plan ${key} price`)
  return { stripePlan: recurring.id, stripeProduct: product.id }
}

const durations = ['once', 'forever', 'repeating'] as const

export const couponOf = (coupon: Stripe.Coupon): Coupon => ({
  id: coupon.id,
  name: coupon.name ?? undefined,
  percent_off: coupon.percent_off ?? undefined,
  amount_off: coupon.amount_off ?? undefined,
  currency: coupon.currency ?? undefined,
  duration: durations.find((duration) => duration === coupon.duration) ?? 'once',
  duration_in_months: coupon.duration_in_months ?? undefined,
  redeem_by: coupon.redeem_by ?? undefined,
  max_redemptions: coupon.max_redemptions ?? undefined,
  times_redeemed: coupon.times_redeemed,
  valid: coupon.valid,
})

/** Returns the fields that can be set for a new coupon. The service refuses all others. */
const termsOf = (coupon: Coupon): Stripe.CouponCreateParams => ({
  id: coupon.id,
  name: coupon.name,
  percent_off: coupon.percent_off,
  amount_off: coupon.amount_off,
  currency: coupon.currency,
  duration: coupon.duration,
  duration_in_months: coupon.duration_in_months,
  redeem_by: coupon.redeem_by,
  max_redemptions: coupon.max_redemptions,
})

export async function couponsOf(seller: Seller, after?: string): Promise<Coupon[]> {
  const { data, has_more } = await ask(seller, (stripe, options) =>
    stripe.coupons.list({ limit: 100, starting_after: after }, options))
  return [...data.map(couponOf), ...(has_more ? await couponsOf(seller, data.at(-1)?.id) : [])]
}

/** Returns the coupon with this code. The code becomes part of a path: an empty one would return the list of all. */
export async function findCoupon(seller: Seller, code: string): Promise<Coupon | undefined> {
  if (!isCouponCode(code)) return undefined
  return ask(seller, (stripe, options) => stripe.coupons.retrieve(code, {}, options)).then(couponOf, unlessMissing)
}

export async function createCoupon(seller: Seller, coupon: Coupon, key: string): Promise<Coupon> {
  if (!isCouponCode(coupon.id)) throw new Refusal(couponCodeRule)
  const terms = termsOf(coupon)
  return ask(seller, (stripe, options) => stripe.coupons.create(terms, options), key).then(couponOf, (error) => {
    const isTaken = error instanceof Rejection && error.code === 'resource_already_exists'
    throw isTaken ? new Refusal('Ya tienes un cupón con este nombre.') : error
  })
}

/**
 * Gives back the use of a coupon, so that a buyer who has to pay with another card keeps the discount. The service
 * counts a coupon once it is on an invoice, paid or not, and its limit cannot be raised: a used-up one is created anew.
 */
export async function returnCoupon(seller: Seller, code: string, key: string): Promise<void> {
  const coupon = await findCoupon(seller, code)
  if (!coupon?.max_redemptions || coupon.valid) return
  const { redeem_by, times_redeemed = 0, max_redemptions } = coupon
  const isExpired = !!redeem_by && redeem_by * 1000 <= Date.now()
  if (isExpired || times_redeemed < max_redemptions) return
  await deleteCoupon(seller, code)
  await createCoupon(seller, { ...coupon, max_redemptions: 1 }, key)
}

export async function deleteCoupon(seller: Seller, code: string): Promise<void> {
  if (!isCouponCode(code)) throw new Refusal(couponCodeRule)
  await ask(seller, (stripe, options) => stripe.coupons.del(code, {}, options)).catch(unlessMissing)
}
