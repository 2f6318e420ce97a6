import type { MethodName } from '@/client/platform/connection/calls'
import { lastWaiting } from '@/client/platform/connection/outbox'

const wishes = {
  addNewParticipantLiveSession: 'place',
  removeParticipantLiveSession: 'noPlace',
} as const satisfies Partial<Record<MethodName, string>>

/** Returns whether a pending call books a place or cancels it. Until it arrives, others may take the place. */
export const pendingBooking = (sessionId: string) => lastWaiting(sessionId, wishes)
