import { partnerIn, sideOf } from '@/both/chat/sides'
import type { TransactionContext } from '@/server/platform/transaction'
import { withMarkOf } from '../reading'

/** A collaborator has left the team: his partners go on reading what was written, and nobody answers any more. */
export async function closeConversationsOf({ db }: TransactionContext, trainerId: string): Promise<void> {
  const his = { anyOf: [{ professionalId: trainerId }, { collaboratorId: trainerId }] }
  await db.conversations.updateAll(his, (talk) => {
    // His photo goes with him.
    Object.assign(talk, { active: false, [`${sideOf(talk, trainerId)}Image`]: undefined })
  })
}

/** Takes a client who is deleted off everybody's list of conversations, with what was unread of theirs. */
export async function endConversationsOf(context: TransactionContext, clientId: string): Promise<void> {
  const { conversations } = context.db
  for (const talk of await conversations.find({ clientId })) {
    const partnerId = partnerIn(talk, clientId)?._id ?? ''
    await withMarkOf(context, partnerId, async () => void (await conversations.remove(talk._id)))
  }
}
