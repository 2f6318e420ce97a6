import { expect, test } from 'vitest'
import { inEuros, numberIn } from '@/both/numbers'

test.each([[100, '100'], [49.9, '49,90'], [0.05, '0,05'], [19.999, '20']])(
  '%d euros are written as %s €', (euros, text) => expect(inEuros(euros)).toBe(`${text}\u00A0€`),
)

test.each([
  ['62.500', 62.5, 62_500], ['10.000', 10, 10_000], ['-1.125', -1.125, -1125],
])('"%s" is read as %d for a measurement, and as %d for a count', (typed, measured, counted) =>
  expect([numberIn(typed), numberIn(typed, true)]).toEqual([measured, counted]))

test.each([
  ['2.500,5', 2500.5], ['1.234.567', 1_234_567],
  ['80,5', 80.5], [' 80.5 ', 80.5], ['80,', 80], ['0.125', 0.125], ['1,125', 1.125], ['1234.567', 1234.567],
  ['10-12', undefined], ['1,234.5', undefined], ['1.23.456', undefined], ['', undefined],
])('"%s" is read as %s for measurements and counts', (typed, number) =>
  expect([numberIn(typed), numberIn(typed, true)]).toEqual([number, number]))
