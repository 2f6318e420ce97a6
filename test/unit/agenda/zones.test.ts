import { afterEach, expect, it, vi } from 'vitest'
import { momentIn } from '@/server/agenda/shared/zones'

afterEach(() => { vi.useRealTimers() })

const seasons = ['2027-01-15', '2027-07-15']

it.each(seasons)('Seen from %s, the hours of the nights on which the clocks change are those of a page', (today) => {
  vi.useFakeTimers({ now: new Date(today) })
  const atHalfPastTwo = (day: string) => momentIn('Europe/Madrid', day, 1, '02:30')
  // The hour that comes twice is the first, the one that is skipped the next.
  expect(atHalfPastTwo('2027-10-30')).toBe('2027-10-31T00:30:00.000Z')
  expect(atHalfPastTwo('2027-03-27')).toBe('2027-03-28T01:30:00.000Z')
})
