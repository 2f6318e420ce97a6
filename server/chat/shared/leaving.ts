import { partnerIn, setRead, sideOf } from '@/both/chat/sides'
import type { TransactionContext } from '@/server/platform/transaction'
import { withMarkOf } from '../reading'

/** A collaborator has left the team: his partners go on reading what was written, and nobody answers any more. */
export async function closeConversationsOf(context: TransactionContext, trainerId: string): Promise<void> {
  const { conversations } = context.db
  // Whoever waits for an answer hears that none will come: the mark leads to what the conversation says of it.
  for (const talk of await conversations.find({ professionalId: trainerId, professionalRead: false })) {
    const clientId = partnerIn(talk, trainerId)?._id ?? ''
    await withMarkOf(context, clientId, async () => {
      await conversations.update(talk._id, (stored) => setRead(stored, clientId, false))
    })
  }
  const his = { anyOf: [{ professionalId: trainerId }, { collaboratorId: trainerId }] }
  await conversations.updateAll(his, (talk) => {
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
