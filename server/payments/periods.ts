import type { Instant } from '@/collections/types'

/** So many months later, on the month's last day if it has no such day: as the payment service counts. */
export function monthsAfter(start: Instant, months: number): Instant {
  const date = new Date(start)
  const day = date.getUTCDate()
  date.setUTCMonth(date.getUTCMonth() + months)
  if (date.getUTCDate() !== day) date.setUTCDate(0)
  return date.toISOString()
}

/** What is left at this moment of the cents that were paid for a period. */
export function unusedCents(paid: number, start: Instant, end: Instant, moment: Instant): number {
  const share = (Date.parse(end) - Date.parse(moment)) / (Date.parse(end) - Date.parse(start))
  return Math.round(paid * Math.min(Math.max(share, 0), 1))
}
