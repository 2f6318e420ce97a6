import type { Instant } from '@/collections/types'

/** Adds months to a moment. If the month has no such day, it is the last one, as the payment service counts. */
export function monthsAfter(start: Instant, months: number): Instant {
  const date = new Date(start)
  const day = date.getUTCDate()
  date.setUTCMonth(date.getUTCMonth() + months)
  if (date.getUTCDate() !== day) date.setUTCDate(0)
  return date.toISOString()
}

/** Moves the time between `from` and `until` to `begin`, and returns its end. Whole months stay whole months. */
export function sameTimeFrom(begin: Instant, from: Instant, until: Instant): Instant {
  let months = 0
  while (monthsAfter(from, months + 1) <= until) months++
  const rest = Date.parse(until) - Date.parse(monthsAfter(from, months))
  return new Date(Date.parse(monthsAfter(begin, months)) + rest).toISOString()
}

/** Returns how many of the cents that were paid for a period belong to the time after `moment`. */
export function unusedCents(paid: number, start: Instant, end: Instant, moment: Instant): number {
  const share = (Date.parse(end) - Date.parse(moment)) / (Date.parse(end) - Date.parse(start))
  return Math.round(paid * Math.min(Math.max(share, 0), 1))
}
