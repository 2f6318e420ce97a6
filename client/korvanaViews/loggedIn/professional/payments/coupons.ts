import { centsOf } from '@/both/payments/prices'
import type { Coupon } from '@/collections/payments'

/** A coupon as it is typed. A field that is hidden keeps its text, which then counts for nothing. */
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

/** The newest come first: those of the others whose code the list lacks, and then the list. */
export const withCoupons = (list: readonly Coupon[], others: readonly Coupon[]): Coupon[] =>
  [...others.filter((other) => !list.some(({ id }) => id === other.id)), ...list]
