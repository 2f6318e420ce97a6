import type { Area } from '@/server/platform/area'
import { NtfGeneric } from '@/server/platform/push'
import { conversationPublications } from './conversations'
import { messageMethods } from './messages'

/** Conversations, with clients and within a team. */
export const chat = {
  indexes: {
    conversations: { fields: ['clientId', 'professionalId', 'collaboratorId', 'managerId'] },
    messages: { fields: ['from._id', 'to._id'] },
  },
  methods: messageMethods,
  publications: conversationPublications,
  operations: { NtfGeneric },
} satisfies Area
