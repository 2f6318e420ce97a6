import type { Instant } from '@/collections/types'

/** Returns the span of today and the next seven days. A client's page has all fields of the events in it. */
export const comingWeek = (start: Instant) =>
  ({ start, end: new Date(Date.parse(start) + 8 * 86_400_000).toISOString() })
