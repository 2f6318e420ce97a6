import type { Instant } from '@/collections/types'

/** Today and the seven days after it, from when today's events begin. A client's page has them whole. */
export const comingWeek = (start: Instant) =>
  ({ start, end: new Date(Date.parse(start) + 8 * 86_400_000).toISOString() })
