import { expect, it } from 'vitest'
import { planCouponPrice } from '@/client/korvanaViews/exposed/payments/planPrice'
import { planOfferChange, statusHelper } from '@/client/korvanaViews/loggedIn/payments/panel/planTexts'
import type { Coupon } from '@/collections/payments'

it.each<[number, string, Omit<Coupon, 'id'>, (string | undefined)[]]>([
  [50, '1', { amount_off: 2000, duration: 'once' }, ['30.00€', 'al mes la primera cuota', 'Después 50€ al mes']],
  [
    50, '1', { percent_off: 10, duration: 'repeating', duration_in_months: 4 },
    ['45.00€', 'al mes durante 4 cuotas', 'Después 50€ al mes'],
  ],
  // The second charge falls into the fourth month, the third would come after the coupon's end.
  [
    150, '3', { percent_off: 10, duration: 'repeating', duration_in_months: 4 },
    ['135.00€', 'cada 3 meses durante 2 cuotas', 'Después 150€ cada 3 meses'],
  ],
  [49.9, '1', { percent_off: 15, duration: 'forever' }, ['42.42€', 'al mes', undefined]],
  [10, '1', { amount_off: 2000, duration: 'forever' }, ['0.00€', 'al mes', undefined]],
])('A plan of %d € every %s months shows its price with the coupon %j', (price, frecuency, coupon, texts) => {
  expect(Object.values(planCouponPrice({ price, frecuency }, { id: 'CODE', ...coupon }))).toEqual(texts)
})

it.each([
  ['trialing', false, 'Activo'],
  ['trialing', true, 'Finaliza 05 Mar'],
  ['canceled', true, 'Cancelado'],
  ['issue', false, 'Pago rechazado'],
] as const)('A plan that is %s, with its renewal off: %s, is shown as "%s"', (status, cancel_at_period_end, text) => {
  expect(statusHelper({ status, cancel_at_period_end, current_period_end: '2027-03-05T12:00:00.000Z' }).text).toBe(text)
})

const plans = ([['first', 50, false], ['dearer', 60, false], ['twin', 50, false], ['gone', 50, true]] as const)
  .map(([id, price, removed]) =>
    ({ id, price, removed, name: 'Online', description: '', frecuency: '1', stripePlan: '', stripeProduct: '' }))

it.each([
  ['Online', ['first', 'dearer']],
  ['Renamed', ['first', 'dearer', 'twin']],
])('A client with the plan %s at 50 € may change to %j', (plan_name, ids) => {
  expect(planOfferChange(plans, { plan_name, plan_price: 50 }).map(({ value }) => value)).toEqual(ids)
})
