import { discountedCharges, periodText } from '@/both/payments/periods'
import { planCents } from '@/both/payments/prices'
import type { Coupon, SubscriptionPlan } from '@/collections/payments'

/** A price with a coupon: the amount, the text beside it, and what is charged after the coupon has ended. */
export interface CouponPrice {
  string1: string
  string2: string
  string3?: string
}

export function planCouponPrice(plan: Pick<SubscriptionPlan, 'price' | 'frecuency'>, coupon: Coupon): CouponPrice {
  const period = periodText(plan.frecuency)
  const lasting = {
    once: ' la primera cuota',
    repeating: ` durante ${discountedCharges(coupon, plan.frecuency)}`,
    forever: '',
  }
  return {
    string1: `${(planCents(plan.price, coupon) / 100).toFixed(2)}€`,
    string2: period + lasting[coupon.duration],
    string3: coupon.duration === 'forever' ? undefined : `Después ${plan.price}€ ${period}`,
  }
}
