import type { Area } from '@/server/platform/area'
import { NtfGeneric } from '@/server/platform/notices'
import { conversationPublications } from './conversations'
import { massMethods } from './massMessage'
import { messageMethods, messagePublications } from './messages'
import { readingMethods } from './reading'

/** Conversations, with clients and within a team. */
export const chat = {
  indexes: {
    conversations: { fields: ['clientId', 'professionalId', 'collaboratorId', 'managerId'] },
    messages: {
      fields: ['from._id', 'to._id'], paired: [['seen', 'from._id', 'to._id']], ordered: [['pair', 'createdAt']],
    },
  },
  methods: { ...messageMethods, ...readingMethods, ...massMethods },
  publications: { ...conversationPublications, ...messagePublications },
  operations: { NtfGeneric },
} satisfies Area
