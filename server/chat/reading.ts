import { conversationOf, setRead, unreadBy } from '@/both/chat/sides'
import { recordOf } from '@/both/namedFiles'
import { missing, oneOf } from '@/both/platform/selector'
import type { Notifications } from '@/collections/people'
import { id, optional } from '@/server/platform/arguments'
import { expectOwn, method } from '@/server/platform/declare'
import type { TransactionContext } from '@/server/platform/transaction'

/** Messages that one call marks as read. Nobody reads more at once, and thousands would hold up everybody. */
const mostReadAtOnce = 500

/**
 * Marks messages as read or unread. A conversation is found by its two partners. The third argument, its id, is not
 * used, since a page may send an old one.
 */
export const readingMethods = {
  readMessage: method('member', [id, id, optional(id)], async (context, partnerId, readerId) => {
    expectOwn(readerId, recordOf(context.caller))
    await withMarkOf(context, readerId, async () => {
      await changeRead(context, readerId, partnerId, true)
      const { messages } = context.db
      const read = (await messages.some(unseen(partnerId, readerId), mostReadAtOnce, [])).map(({ _id }) => _id)
      await messages.updateAll({ _id: oneOf(read) }, (message) => void (message.seen = true))
    })
  }, { anew: true }),

  /** Marks a conversation as unread, to remind the trainer. The partner still sees the messages as read. */
  markUnreadMessage: method('trainer', [id, id, optional(id)], async (context, trainerId, partnerId) => {
    expectOwn(trainerId, context.caller.trainerId)
    await withMarkOf(context, trainerId, () => changeRead(context, trainerId, partnerId, false))
  }),
}

export const unseen = (from: string, to: string) =>
  ({ 'seen': false, 'from._id': from, 'to._id': to, 'removed': missing })

async function changeRead(
  { db }: TransactionContext, readerId: string, partnerId: string, isRead: boolean,
): Promise<void> {
  await db.conversations.updateAll(conversationOf(readerId, partnerId), (stored) => setRead(stored, readerId, isRead))
}

/**
 * Runs `work`, which changes what somebody has unread, and then updates the mark in their navigation bars. Their record
 * is locked meanwhile, as it is by senders, so that a message that arrives just then keeps its mark.
 */
export async function withMarkOf(
  { db }: TransactionContext, personId: string, work: () => Promise<void>,
): Promise<void> {
  const people = (await db.professionals.count({ _id: personId })) ? db.professionals : db.clients
  await people.update(personId, () => {})
  await work()
  const chat = (await db.conversations.count(unreadBy(personId))) > 0
  await people.update(personId, (person: { notifications?: Notifications }) => {
    person.notifications = { ...person.notifications, chat }
  })
}
