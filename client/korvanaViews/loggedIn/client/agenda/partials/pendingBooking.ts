import type { MethodName } from '@/client/platform/connection/calls'
import { lastWaiting } from '@/client/platform/connection/outbox'

const wishes = {
  addNewParticipantLiveSession: 'place',
  removeParticipantLiveSession: 'noPlace',
} as const satisfies Partial<Record<MethodName, string>>

/** Returns what a pending call asks for: a place, or none any more. Until it arrives, others may be quicker. */
export const pendingBooking = (sessionId: string) => lastWaiting(sessionId, wishes)
