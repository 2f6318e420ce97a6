import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'

/** Tells whether a live session is over, and whether it can be logged. */

/** Minutes that count for a session without a duration. That is common, since the editor proposes none. */
const usualMinutes = 60
/** Hours. The editor accepts less than a day, so a session that began longer ago has ended. */
export const longestHours = 24

/** True until the session has ended, and not only until it begins: a client who is late still looks for it. */
export function isToCome({ date, duration }: Pick<LiveSession, 'date' | 'duration'>, at: Instant): boolean {
  return Date.parse(date) + (duration || usualMinutes) * 60_000 > Date.parse(at)
}

/** True for a recorded video, which can be followed at any time. */
export const isRecorded = ({ source }: Pick<LiveSession, 'source'>): boolean => source === 'session'

/** True if a participant can have done the session by now. */
export const mayBeLogged = (session: Pick<LiveSession, 'source' | 'date'>, at: Instant): boolean =>
  isRecorded(session) || session.date <= at
