import { id, optional } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

export const conversationPublications = {
  /** The caller's own conversation with a client. */
  conversationWithClient: publication('trainer', [optional(id)], ({ caller }, clientId) =>
    clientId ? [query('conversations', { clientId, professionalId: caller.trainerId }, ['clientId', 'active'])] : []),
}
