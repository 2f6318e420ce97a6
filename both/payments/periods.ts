import type { Coupon, SubscriptionPlan } from '@/collections/payments'

/** How often things are charged, in words. A plan's `frecuency` is its period in months. */

const every = (months: string) => `cada ${months} meses`

/** Each place has its own words for one month. They name the row, which says how it reads longer periods. */
const wordings = {
  'al mes': every,
  '/ mes': every,
  'cada mes': every,
  '1 mes': (months: string) => `${months} meses`,
}

export const periodText = (frecuency: string, oneMonth: keyof typeof wordings = 'al mes'): string =>
  Number(frecuency) === 1 ? oneMonth : wordings[oneMonth](frecuency)

/** A plan as lists of plans name it. */
export const planLabel = (
  { name, price, frecuency }: Pick<SubscriptionPlan, 'name' | 'price' | 'frecuency'>,
  oneMonth?: keyof typeof wordings,
): string => `${name} -- ${price}€ ${periodText(frecuency, oneMonth)}`

/** How long a coupon for several months lasts. The payment service counts the months, whatever the plan's period. */
export function discountedCharges({ duration_in_months = 1 }: Coupon, frecuency = '1'): string {
  const charges = Math.ceil(duration_in_months / Number(frecuency))
  return charges === 1 ? '1 cuota' : `${charges} cuotas`
}
