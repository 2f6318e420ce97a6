import type { Instant } from '@/collections/types'

/** So many months later, on the month's last day if it has no such day: as the payment service counts. */
export function monthsAfter(start: Instant, months: number): Instant {
  const date = new Date(start)
  const day = date.getUTCDate()
  date.setUTCMonth(date.getUTCMonth() + months)
  if (date.getUTCDate() !== day) date.setUTCDate(0)
  return date.toISOString()
}

/** As long a time as from one moment to another, begun at a third: whole months count as months, the rest as it is. */
export function sameTimeFrom(begin: Instant, from: Instant, until: Instant): Instant {
  let months = 0
  while (monthsAfter(from, months + 1) <= until) months++
  const rest = Date.parse(until) - Date.parse(monthsAfter(from, months))
  return new Date(Date.parse(monthsAfter(begin, months)) + rest).toISOString()
}

/** What is left at this moment of the cents that were paid for a period. */
export function unusedCents(paid: number, start: Instant, end: Instant, moment: Instant): number {
  const share = (Date.parse(end) - Date.parse(moment)) / (Date.parse(end) - Date.parse(start))
  return Math.round(paid * Math.min(Math.max(share, 0), 1))
}
