import type { Coupon, SubscriptionPlan } from '@/collections/payments'
import type { Professional } from '@/collections/professionals'

/** The plan that a link names. Links that are about may outlive the sale of their plan. */
export const planOf = (
  trainer: Pick<Professional, 'paymentsData'> | undefined,
  id: string | undefined,
): SubscriptionPlan | undefined => trainer?.paymentsData?.products?.find((plan) => plan.id === id)

/** How often a plan is charged, as read after its price. */
export const periodText = ({ frecuency }: Pick<SubscriptionPlan, 'frecuency'>): string =>
  Number(frecuency) === 1 ? 'al mes' : `cada ${frecuency} meses`

/** How long a coupon for several months lasts. The payment service counts the months, whatever the plan's period. */
export function discountedCharges({ duration_in_months = 1 }: Coupon, frecuency = '1'): string {
  const charges = Math.ceil(duration_in_months / Number(frecuency))
  return charges === 1 ? '1 cuota' : `${charges} cuotas`
}
