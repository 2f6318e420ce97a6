import type { Instant } from '@/collections/types'

/** Returns today, from `start` on, and the seven days after it. A client's page has all fields of these events. */
export const comingWeek = (start: Instant) =>
  ({ start, end: new Date(Date.parse(start) + 8 * 86_400_000).toISOString() })
