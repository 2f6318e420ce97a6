import type { Coupon } from '@/collections/payments'

/** What a coupon takes off, and for how long: "10% durante 3 cuotas". */
export function couponText({ amount_off, percent_off, duration, duration_in_months }: Coupon): string {
  const lasting = { forever: 'para siempre', once: 'una vez', repeating: `durante ${duration_in_months} cuotas` }
  return `${amount_off ? `${amount_off / 100}€` : `${percent_off}%`} ${lasting[duration]}`
}
