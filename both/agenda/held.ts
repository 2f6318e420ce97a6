import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'

/** When a live session is held. */

/** Of one that was planned without a duration, which is what the editor proposes. */
const usualMinutes = 60
/** An editor takes less than a day: what began earlier has ended. */
export const longestHours = 24

/** A session is to come until it has ended: whoever is late still looks for it. */
export function isToCome({ date, duration }: Pick<LiveSession, 'date' | 'duration'>, at: Instant): boolean {
  return Date.parse(date) + (duration || usualMinutes) * 60_000 > Date.parse(at)
}

/** Its video can be followed at any time, and not only at the hour of the session. */
export const isRecorded = ({ source }: Pick<LiveSession, 'source'>): boolean => source === 'session'

/** Whether a participant can have done it. */
export const mayBeLogged = (session: Pick<LiveSession, 'source' | 'date'>, at: Instant): boolean =>
  isRecorded(session) || session.date <= at
