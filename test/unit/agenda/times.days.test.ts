import { expect, it } from 'vitest'
import { dayOf, midnightBefore, minutesOf, startOf } from '@/both/agenda/times'

it('Days and hours in a form are local, even on a day on which the clocks change', () => {
  const start = startOf('2027-03-28', '23:30')
  const midnight = new Date(2027, 2, 28).toISOString()
  expect(start).toBe(new Date(2027, 2, 28, 23, 30).toISOString())
  expect([dayOf('2027-03-28'), midnightBefore(start), minutesOf('01:30')]).toEqual([midnight, midnight, 90])
})
