import type { Coupon, SubscriptionPlan } from '@/collections/payments'

/** Says in words how often something is charged. A plan's `frecuency` is its period in months. */

const every = (months: string) => `cada ${months} meses`

/** The texts for one month, as different screens word it, each with a function for several months. */
const wordings = {
  'al mes': every,
  '/ mes': every,
  'cada mes': every,
  '1 mes': (months: string) => `${months} meses`,
}

export const periodText = (frecuency: string, oneMonth: keyof typeof wordings = 'al mes'): string =>
  Number(frecuency) === 1 ? oneMonth : wordings[oneMonth](frecuency)

/** Returns a plan's name, price and period for lists of plans. */
export const planLabel = (
  { name, price, frecuency }: Pick<SubscriptionPlan, 'name' | 'price' | 'frecuency'>,
  oneMonth?: keyof typeof wordings,
): string => `${name} -- ${price}€ ${periodText(frecuency, oneMonth)}`

/** Says how many charges a coupon of several months reduces. The payment service counts months, and not charges. */
export function discountedCharges({ duration_in_months = 1 }: Coupon, frecuency = '1'): string {
  const charges = Math.ceil(duration_in_months / Number(frecuency))
  return charges === 1 ? '1 cuota' : `${charges} cuotas`
}
