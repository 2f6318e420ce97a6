import { expect, it } from 'vitest'
import { firstAndCurrent } from '@/both/evolution/ends'

const now = '2026-03-10T17:00:00.000Z'
const morning = '2026-03-10T08:00:00.000Z'
const evening = '2026-03-10T16:00:00.000Z'

/** Checks are written as "day value", the newest first, and the start as [moment, value]. */
it.each<[what: string, checks: string[], start: [string, string] | undefined, first?: string, current?: string]>([
  ['nothing yet', [], undefined, undefined, undefined],
  ['only the start', [], [morning, '70'], '70', '70'],
  ['began without a value', ['09 71', '08 ', '05 73'], undefined, '73', '71'],
  ['a start that was left blank', ['09 71', '05 73'], [morning, ''], '73', '71'],
  ['a value of today', ['10 69'], [evening, '70'], '70', '69'],
  ['the last of those saved for one day', ['09 74.7', '09 747', '02 75'], undefined, '75', '74.7'],
  ['a zero', ['09 0', '08 1'], undefined, '1', '0'],
  ['a day to come', ['11 60', '09 71', '08 72'], undefined, '72', '71'],
  ['only days to come', ['11 60'], [morning, '70'], '70', '70'],
  ['yesterday, when it began this morning', ['09 85'], [morning, '70'], '70', '70'],
  ['yesterday, when it began this evening', ['09 85'], [evening, '70'], '70', '70'],
])('The first and the current value of a metric are found: %s, %j', (_, checks, start, first, current) => {
  const values = checks.map((check) => ({ t: `2026-03-${check.slice(0, 2)}T00:00:00.412Z`, y: check.slice(3) }))
  const ends = firstAndCurrent(values, start && { t: start[0], y: start[1] }, 'Europe/Madrid', now)
  expect([ends.first?.y, ends.current?.y]).toEqual([first, current])
})

it('The current value of a metric depends on what day it is in the given time zone', () => {
  // The evening of the 9th in Mexico, and the 10th in Madrid.
  const at = '2026-03-10T03:00:00.000Z'
  const values = ['10', '09'].map((day) => ({ t: `2026-03-${day}T00:00:00.412Z`, y: day }))
  const currentIn = (zone: string) => firstAndCurrent(values, { t: at, y: '70' }, zone, at).current?.y
  expect(['America/Mexico_City', 'Europe/Madrid'].map(currentIn)).toEqual(['09', '10'])
})
