import { discountedCharges } from '@/both/payments/periods'
import type { Coupon } from '@/collections/payments'

/** Returns a coupon's discount and duration: "10% durante 3 cuotas". Without a plan's period these are monthly. */
export function couponText(coupon: Coupon, frecuency?: string): string {
  const { amount_off, percent_off, duration } = coupon
  const lasting = {
    forever: 'para siempre',
    once: 'una vez',
    repeating: `durante ${discountedCharges(coupon, frecuency)}`,
  }
  return `${amount_off ? `${amount_off / 100}€` : `${percent_off}%`} ${lasting[duration]}`
}
