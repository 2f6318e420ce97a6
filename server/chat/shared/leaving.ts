import { hasUnread, partnerIn, setRead, sideOf } from '@/both/chat/sides'
import { oneOf } from '@/both/platform/selector'
import type { TransactionContext } from '@/server/platform/transaction'
import { withMarkOf } from '../reading'

/** A collaborator has left the team: his partners go on reading what was written, and nobody answers any more. */
export async function closeConversationsOf({ db }: TransactionContext, trainerId: string): Promise<void> {
  const asked = { professionalId: trainerId, professionalRead: false }
  const waiting = (await db.conversations.find(asked)).map((talk) => partnerIn(talk, trainerId)?._id ?? '')
  // Whoever waits for an answer hears that none will come: the mark leads to what the conversation says of it.
  await db.clients.updateAll({ _id: oneOf(waiting) }, (client) => {
    client.notifications = { ...client.notifications, chat: true }
  })
  const his = { anyOf: [{ professionalId: trainerId }, { collaboratorId: trainerId }] }
  await db.conversations.updateAll(his, (talk) => {
    if ('clientId' in talk && hasUnread(talk, trainerId)) setRead(talk, talk.clientId, false)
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
