import { z } from 'zod'
import { mutations } from '@/both/chat/mutations'
import { pairOf, summaryOf } from '@/both/chat/records'
import { conversationOf, setRead } from '@/both/chat/sides'
import { recordOf } from '@/both/namedFiles'
import { Refusal } from '@/both/platform/caller'
import { not } from '@/both/platform/selector'
import { count, flag, id, optional, text } from '@/server/platform/arguments'
import { method, publication } from '@/server/platform/declare'
import { removeFile } from '@/server/platform/files/folder'
import { query } from '@/server/platform/live/liveQuery'
import { memberMutation } from '@/server/platform/mutations'
import { unseen, withMarkOf } from './reading'

/** Messages: texts and voice notes. */

/** Far longer than a message may be, so that somebody who pastes too much gets a clear refusal. */
export const typed = text(1_000_000)

const voiceNote = z.object({ type: z.literal('audio'), id, duration: z.string().regex(/^\d{2,3}:\d{2}$/) })

export const messageMethods = {
  addMessage: memberMutation(
    [z.union([typed, voiceNote]), id, optional(z.enum(['clients', 'team'])), optional(flag)], mutations.addMessage,
  ),

  /**
   * Deletes a message as if it had never been sent. Its conversation follows from the message, not from the second
   * argument.
   */
  removeMessage: method('trainer', [id, optional(id)], async (context, messageId) => {
    const { db, caller: { trainerId } } = context
    const message = await db.messages.get(messageId)
    if (message?.from._id !== trainerId) throw new Refusal('Solo puedes eliminar tus propios mensajes.')
    if (message.removed) return
    const receiverId = message.to._id

    await withMarkOf(context, receiverId, async () => {
      const conversation = await db.conversations.findOne(conversationOf(trainerId, receiverId))
      // Locks the conversation, so that no message arrives between finding the last one and summarising it.
      if (conversation) await db.conversations.update(conversation._id, () => {})
      await db.messages.update(messageId, (stored) => {
        if (stored.seen) throw new Refusal('Este mensaje ya ha sido leído y no se puede eliminar.')
        stored.removed = true
      })
      if (!conversation) return

      const [last] = await db.messages.sorted(between(trainerId, receiverId), '-createdAt', 1)
      const isAllRead = !(await db.messages.some(unseen(trainerId, receiverId), 1, [])).length
      await db.conversations.update(conversation._id, (stored) => {
        // `summaryOf` would reopen a closed conversation.
        const { active } = stored
        Object.assign(stored, last ? summaryOf(last) : { lastMessageText: '', type: undefined }, { active })
        if (isAllRead) setRead(stored, receiverId, true)
      })
    })
    if (message.type === 'audio') await removeFile(context, 'VoiceNotes', message.content)
  }),
}

/** Not `missing`: the database would expect few rows, and sort all messages instead of reading the latest ones. */
const between = (one: string, other: string) => ({ pair: pairOf(one, other), removed: not(true) })

const published = ['content', 'type', 'duration', 'from', 'to', 'createdAt', 'seen'] as const

export const messagePublications = {
  /** The latest messages between the caller and a partner. */
  allMessagesOfId: publication('member', [id, count.min(1).max(1000)], ({ caller }, partnerId, limit) => [
    query('messages', between(recordOf(caller), partnerId), published, { order: '-createdAt', limit }),
  ]),
}
