import type { Whole } from '@/server/platform/transaction'
import { withMarkOf } from '../reading'

/** Takes a collaborator who leaves off everybody's list of conversations, and with him what was unread of his. */
export async function endConversationsOf(context: Whole, trainerId: string): Promise<void> {
  const { conversations } = context.db
  const his = { anyOf: [{ professionalId: trainerId }, { collaboratorId: trainerId }] }
  for (const talk of await conversations.find(his)) {
    const partnerId = 'clientId' in talk ? talk.clientId : talk.managerId
    await withMarkOf(context, partnerId, async () => void (await conversations.remove(talk._id)))
  }
}
