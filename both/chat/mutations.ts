import type { VoiceNote } from '@/collections/chat'
import type { Instant } from '@/collections/types'
import { expectVoiceNote } from '../namedFiles'
import { fullName } from '../people'
import type { Trainee, Trainer } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { upsert } from '../platform/store'
import { type ChatTab, chatWith, knownConversation } from './partners'
import { conversationId, expectText, markChat, newMessage, summaryOf, timeAfter } from './records'

/** Sends a message to a chat partner. With `isOneOfMany`, for one of many equal messages, no phone rings. */
async function addMessage(
  context: MutationContext<Trainer | Trainee>,
  content: string | VoiceNote,
  partnerId: string,
  tab?: ChatTab,
  isOneOfMany = false,
): Promise<void> {
  const { db, newId, at, server } = context
  const messageId = newId()
  const isText = typeof content === 'string'
  if (isText) expectText(content)
  else await expectVoiceNote(context, content.id)
  const { sender, receiver, receivers, pair, partners } = await chatWith(context, partnerId, tab)

  const conversation = await knownConversation(db, pair)
  const sentAt = (time: Instant) => newMessage(content, sender._id, receiver._id, time)

  await db[receivers].update(receiver._id, markChat)
  const { lastMessageDate } = await upsert(db.conversations, conversation?._id ?? conversationId(pair), (stored) =>
    ({ ...partners, ...summaryOf(sentAt(timeAfter(stored?.lastMessageDate, at))) }))
  await db.messages.insert({ ...sentAt(lastMessageDate), _id: messageId })

  if (isOneOfMany) return
  const name = fullName(sender)
  const [icon, text] = isText ? ['💬', content] : ['🎤', 'Mensaje de voz']
  server.NtfGeneric(receiver.userId, sender._id, `${icon}${name}`, text, 'Chat')
}

export const mutations = { addMessage }
