import { discountedCharges } from '@/both/payments/periods'
import type { Coupon } from '@/collections/payments'

/** What a coupon takes off, and for how long: "10% durante 3 cuotas". Without a plan's period these are monthly. */
export function couponText(coupon: Coupon, frecuency?: string): string {
  const { amount_off, percent_off, duration } = coupon
  const lasting = {
    forever: 'para siempre',
    once: 'una vez',
    repeating: `durante ${discountedCharges(coupon, frecuency)}`,
  }
  return `${amount_off ? `${amount_off / 100}€` : `${percent_off}%`} ${lasting[duration]}`
}
