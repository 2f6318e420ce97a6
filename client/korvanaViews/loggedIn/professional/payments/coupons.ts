import { centsOf } from '@/both/payments/prices'
import type { Coupon } from '@/collections/payments'

/** The values of the coupon form. A hidden field keeps its text, which is then ignored. */
export interface CouponDraft {
  code: string
  type: '' | 'percentage' | 'fixedAmount'
  percent: string
  euros: string
  duration: Coupon['duration']
  months: string
  /** "YYYY-MM-DD" */
  expiry: string
  uses: string
}

export const newCoupon = (): CouponDraft =>
  ({ code: '', type: '', percent: '', euros: '', duration: 'once', months: '', expiry: '', uses: '' })

export const typedCoupon = ({ code, type, percent, euros, duration, months, expiry, uses }: CouponDraft) => ({
  id: code.toUpperCase(),
  ...(type === 'percentage' ? { percent_off: percent } : { amount_off: centsOf(euros), currency: 'EUR' }),
  duration,
  ...(duration === 'repeating' && { duration_in_months: months }),
  ...(expiry && { redeem_by: Date.parse(`${expiry}T00:00Z`) / 1000 }),
  ...(uses && { max_redemptions: uses }),
})

/** Returns the coupons that only `others` contains, and then those of `list`, so that the newest come first. */
export const withCoupons = (list: readonly Coupon[], others: readonly Coupon[]): Coupon[] =>
  [...others.filter((other) => !list.some(({ id }) => id === other.id)), ...list]
