import { hasUnread, partnerIn, setRead, sideOf } from '@/both/chat/sides'
import { oneOf } from '@/both/platform/selector'
import type { TransactionContext } from '@/server/platform/transaction'
import { withMarkOf } from '../reading'

/** Closes the conversations of a collaborator who has left the team. The partners can still read them. */
export async function closeConversationsOf({ db }: TransactionContext, trainerId: string): Promise<void> {
  const asked = { professionalId: trainerId, professionalRead: false }
  const waiting = (await db.conversations.find(asked)).map((talk) => partnerIn(talk, trainerId)?._id ?? '')
  // Clients who wait for an answer get a mark. It leads them to the notice that none will come.
  await db.clients.updateAll({ _id: oneOf(waiting) }, (client) => {
    client.notifications = { ...client.notifications, chat: true }
  })
  const his = { anyOf: [{ professionalId: trainerId }, { collaboratorId: trainerId }] }
  await db.conversations.updateAll(his, (talk) => {
    if ('clientId' in talk && hasUnread(talk, trainerId)) setRead(talk, talk.clientId, false)
    // The collaborator's photo is deleted too.
    Object.assign(talk, { active: false, [`${sideOf(talk, trainerId)}Image`]: undefined })
  })
}

/** Deletes the conversations of a deleted client, and updates the unread marks of their partners. */
export async function endConversationsOf(context: TransactionContext, clientId: string): Promise<void> {
  const { conversations } = context.db
  for (const talk of await conversations.find({ clientId })) {
    const partnerId = partnerIn(talk, clientId)?._id ?? ''
    await withMarkOf(context, partnerId, async () => void (await conversations.remove(talk._id)))
  }
}
