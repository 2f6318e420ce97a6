import { z } from 'zod'
import { Refusal } from '@/both/platform/caller'
import type { Coupon } from '@/collections/payments'
import { optional, readFrom, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import { sellerOf } from './sellers'
import { createCoupon, deleteCoupon } from './service/catalogue'
import { waiting } from './steps'

/** Coupons are stored only at the payment service. */

/** A number, or its text: the form sends some as they were typed. */
const figure = optional(z.union([z.number(), text(20).transform(Number)]))

const couponForm = z.object({
  id: text(200),
  percent_off: figure,
  amount_off: figure,
  duration: z.enum(['once', 'forever', 'repeating']),
  duration_in_months: figure,
  redeem_by: figure,
  max_redemptions: figure,
})

const isUpTo = (most: number, value = 0) => Number.isInteger(value) && value >= 1 && value <= most

function couponFrom(form: z.output<typeof couponForm>): Coupon {
  const { percent_off, amount_off, duration, duration_in_months, redeem_by, max_redemptions } = form
  const isFixed = amount_off !== undefined
  const isRepeating = duration === 'repeating'
  const rules: [holds: boolean, reason: string][] = [
    [
      isFixed ? percent_off === undefined && isUpTo(99_999_999, amount_off) : isUpTo(100, percent_off),
      'El descuento debe ser un porcentaje de 1 a 100 o una cantidad de al menos 0,01 €.',
    ],
    [!isRepeating || isUpTo(1200, duration_in_months), 'Indica durante cuántos meses se aplica el cupón.'],
    [redeem_by === undefined || redeem_by * 1000 > Date.now(), 'La fecha de caducidad ya ha pasado.'],
    [max_redemptions === undefined || isUpTo(1e9, max_redemptions), 'El cupón debe poder usarse al menos una vez.'],
  ]
  const broken = rules.find(([holds]) => !holds)
  if (broken) throw new Refusal(broken[1])
  return {
    ...form,
    id: form.id.toUpperCase(),
    currency: isFixed ? 'eur' : undefined,
    duration_in_months: isRepeating ? duration_in_months : undefined,
  }
}

export const couponMethods = {
  addCouponToStripe: method('owner', [readFrom<Coupon>()(couponForm)], async (context, form) => {
    const seller = await sellerOf(context, context.caller.teamId)
    return createCoupon(seller, couponFrom(form), `coupon ${context.newId()}`)
  }, waiting),

  stripeCouponDelete: method('owner', [text(200)], async (context, code) =>
    deleteCoupon(await sellerOf(context, context.caller.teamId), code), waiting),
}
