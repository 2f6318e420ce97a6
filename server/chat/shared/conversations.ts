import { valueAt } from '@/both/selector'
import type { Services } from '@/server/platform/services'

interface Partner {
  Name: string
  Image?: string
  Archived?: boolean
}

/**
 * The chat lists partners by what their conversations say of them:
 * it follows what has changed in a person's record.
 */
export async function updateConversations({ db }: Pick<Services, 'db'>, id: string, partner: Partner): Promise<void> {
  const own = { anyOf: [{ clientId: id }, { professionalId: id }, { collaboratorId: id }, { managerId: id }] }
  for (const conversation of await db.conversations.find(own)) {
    const side = ['client', 'professional', 'collaborator', 'manager']
      .find((each) => valueAt(conversation, `${each}Id`) === id)
    const told = Object.entries(partner).map(([fact, value]) => [`${side}${fact}`, value] as const)
    if (told.every(([field, value]) => valueAt(conversation, field) === value)) continue
    await db.conversations.update(conversation._id, (stored) => void Object.assign(stored, Object.fromEntries(told)))
  }
}
