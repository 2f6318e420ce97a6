import { expect, test } from 'vitest'
import { dayOf, startOf } from '@/both/agenda/times'
import { addDays, dayText, isWithin, movedTo, wholeDay } from '@/client/korvanaViews/common/calendar/days'

// The days on which summer time begins and ends in Europe and in America.
test.each(['2026-03-08', '2026-03-29', '2026-10-25', '2026-11-01'])('%s is one day, even of 23 or 25 hours', (day) => {
  const { start, end } = wholeDay(startOf(day, '23:30'))
  expect(start).toBe(dayOf(day))
  expect(addDays(end, -1)).toBe(start)
  expect(dayText(startOf(day, '00:10'))).toBe(day)
  expect([start, startOf(day, '23:59'), end].map((date) => isWithin(date, { start, end }))).toEqual([true, true, false])
  expect(movedTo(day, startOf('2026-07-10', '18:30'))).toBe(startOf(day, '18:30'))
})
