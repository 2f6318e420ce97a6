import { partnerIn } from '@/both/chat/sides'
import type { TransactionContext } from '@/server/platform/transaction'
import { withMarkOf } from '../reading'

/** Takes a collaborator or client who leaves off everybody's list of conversations, with what was unread of his. */
export async function endConversationsOf(context: TransactionContext, personId: string): Promise<void> {
  const { conversations } = context.db
  const his = { anyOf: [{ clientId: personId }, { professionalId: personId }, { collaboratorId: personId }] }
  for (const talk of await conversations.find(his)) {
    const partnerId = partnerIn(talk, personId)?._id ?? ''
    await withMarkOf(context, partnerId, async () => void (await conversations.remove(talk._id)))
  }
}
