import { expect, it } from 'vitest'
import { type CouponDraft, newCoupon, typedCoupon } from '@/client/korvanaViews/loggedIn/professional/payments/coupons'
import { balanceOf, inTransitOf, vacancies } from '@/client/korvanaViews/loggedIn/professional/payments/figures'

it.each<[Partial<CouponDraft>, object]>([
  // Values that are left in hidden fields are not sent.
  [{ type: 'percentage', percent: '50', euros: '9', months: '4' }, { percent_off: '50' }],
  [{ type: 'fixedAmount', percent: '50', euros: '19.99' }, { amount_off: 1999, currency: 'EUR' }],
  [
    { type: 'percentage', percent: '10', duration: 'repeating', months: '3', expiry: '2025-01-10', uses: '50' },
    { percent_off: '10', duration: 'repeating', duration_in_months: '3', redeem_by: 1736467200, max_redemptions: '50' },
  ],
])('The form %o creates the right coupon', (typed, coupon) => {
  expect(typedCoupon({ ...newCoupon(), code: 'verano10', ...typed }))
    .toStrictEqual({ id: 'VERANO10', duration: 'once', ...coupon })
})

it('Balance, payouts and free places of an account are calculated', () => {
  expect(balanceOf({ available: [{ amount: 1250 }], pending: [{ amount: -250 }] })).toBe('10.00')
  expect(balanceOf({ available: [], pending: [{ amount: 340 }] })).toBe('3.40')
  expect(inTransitOf([{ amount: 1000, arrival_date: 9 }, { amount: 2550, arrival_date: 7 }]))
    .toEqual({ pending: 35.5, nextAmount: 25.5, date: 7000 })
  expect(inTransitOf([])).toEqual({ pending: 0, nextAmount: 0, date: 0 })
  const counts = { activeClientsPay: 6, activeClientsGuest: 1 }
  expect([10, 5].map((places) => vacancies(places, counts))).toEqual([3, 0])
  expect(vacancies(10, { ...counts, heldPlaces: 2 })).toBe(1)
})
