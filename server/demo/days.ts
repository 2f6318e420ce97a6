import type { Instant } from '@/collections/types'

/** The demonstration is always about these days. */

export const daysFromNow = (days: number): Instant => new Date(Date.now() + days * 24 * 3600_000).toISOString()

/** "YYYY-MM-DD" */
export const dayFromToday = (days: number): string => daysFromNow(days).slice(0, 10)
