import { afterEach, expect, it, vi } from 'vitest'
import { momentIn } from '@/server/agenda/shared/zones'

afterEach(() => { vi.useRealTimers() })

const seasons = ['2027-01-15', '2027-07-15']

it.each(seasons)('On nights when the clocks change, server and page find the same times, as seen from %s', (today) => {
  vi.useFakeTimers({ now: new Date(today) })
  const atHalfPastTwo = (day: string) => momentIn('Europe/Madrid', day, 1, '02:30')
  // If an hour comes twice, the first one counts, and in place of a skipped hour the next one.
  expect(atHalfPastTwo('2027-10-30')).toBe('2027-10-31T00:30:00.000Z')
  expect(atHalfPastTwo('2027-03-27')).toBe('2027-03-28T01:30:00.000Z')
})
