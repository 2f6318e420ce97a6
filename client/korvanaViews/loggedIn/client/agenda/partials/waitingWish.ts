import type { MethodName } from '@/client/platform/connection/calls'
import { lastWaiting } from '@/client/platform/connection/outbox'

const wishes = {
  addNewParticipantLiveSession: 'place',
  removeParticipantLiveSession: 'noPlace',
} as const satisfies Partial<Record<MethodName, string>>

/** What a client has last asked for without a connection. Until that has arrived, others may be quicker. */
export const waitingWish = (sessionId: string) => lastWaiting(sessionId, wishes)
