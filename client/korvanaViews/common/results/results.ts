import type { ResultTime } from '@/collections/calEvents'

/** What a client logged, as it is read. All of it is text as he typed it, and any part may be missing. */

/** "01:05:00"; nothing where no part was typed. */
export function resultTime({ hours, minutes, seconds }: Partial<ResultTime> = {}): string | undefined {
  const parts = [hours, minutes, seconds]
  return parts.some(Boolean) ? parts.map((part) => (part ?? '').padStart(2, '0')).join(':') : undefined
}

export const noTime: ResultTime = { hours: '', minutes: '', seconds: '' }
