import type { ResultTime } from '@/collections/calEvents'

/** Logged results as texts. All values are texts as the client has typed them, and any may be missing. */

/** Returns a duration such as "01:05:00", or nothing if no part was typed. */
export function resultTime({ hours, minutes, seconds }: Partial<ResultTime> = {}): string | undefined {
  const parts = [hours, minutes, seconds]
  return parts.some(Boolean) ? parts.map((part) => (part ?? '').padStart(2, '0')).join(':') : undefined
}

export const noTime: ResultTime = { hours: '', minutes: '', seconds: '' }
