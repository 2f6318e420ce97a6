import { sideOf } from '@/both/chat/sides'
import type { Services } from '@/server/platform/services'

interface Partner {
  Name: string
  Image?: string
  Archived?: boolean
}

/** Copies changes of a person's record into their conversations, from which the chat lists its partners. */
export async function updateConversations({ db }: Pick<Services, 'db'>, id: string, partner: Partner): Promise<void> {
  const own = { anyOf: [{ clientId: id }, { professionalId: id }, { collaboratorId: id }, { managerId: id }] }
  await db.conversations.updateAll(own, (conversation) => {
    const side = sideOf(conversation, id)
    for (const [fact, value] of Object.entries(partner)) Object.assign(conversation, { [`${side}${fact}`]: value })
  })
}
