import type { VoiceNote } from '@/collections/chat'
import type { Instant } from '@/collections/types'
import { expectVoiceNote } from '../namedFiles'
import { shownName } from '../people'
import { Refusal, type Trainee, type Trainer } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { type Store, upsert } from '../platform/store'
import { reaches } from '../rights'
import { clientChat, conversationId, expectText, markChat, newMessage, summaryOf, teamChat, timeAfter } from './records'

/** Where trainers look for a partner. */
export type ChatTab = 'clients' | 'team'

/** One of many equal messages rings no phone. */
async function addMessage(
  context: MutationContext<Trainer | Trainee>,
  content: string | VoiceNote,
  partnerId: string,
  tab?: ChatTab,
  isOneOfMany = false,
): Promise<void> {
  const { db, newId, server } = context
  const messageId = newId()
  const isText = typeof content === 'string'
  if (isText) expectText(content)
  else await expectVoiceNote(context, content.id)
  const { sender, receiver, receivers, pair, partners } = await chatWith(context, partnerId, tab)

  const conversation = await conversationOf(db, pair)
  const sentAt = (time: Instant) => newMessage(content, sender._id, receiver._id, time)

  await db[receivers].update(receiver._id, markChat)
  const { lastMessageDate } = await upsert(db.conversations, conversation?._id ?? conversationId(pair), (stored) =>
    ({ ...partners, ...summaryOf(sentAt(timeAfter(stored?.lastMessageDate))) }))
  await db.messages.insert({ ...sentAt(lastMessageDate), _id: messageId })

  if (isOneOfMany) return
  const name = shownName(sender)
  const [icon, text] = isText ? ['💬', content] : ['🎤', 'Mensaje de voz']
  server.NtfGeneric(receiver.userId, name, `${icon}${name}`, text, 'Chat')
}

/** Those of earlier versions have ids that tell nothing. */
const conversationOf = async (db: Store, pair: Record<string, string>) =>
  (await db.conversations.get(conversationId(pair))) ?? db.conversations.findOne(pair)

const notPartner = () => new Refusal('No puedes escribir a esta persona.')

/** The two who write to each other, and what their conversation says of them. */
async function chatWith({ db, caller }: MutationContext<Trainer | Trainee>, partnerId: string, tab?: ChatTab) {
  if (caller.kind === 'client') return chatWithTrainer(db, caller, partnerId)
  if (!tab) throw notPartner()
  return tab === 'clients' ? chatWithClient(db, caller, partnerId) : chatWithColleague(db, caller, partnerId)
}

async function chatWithTrainer(db: Store, caller: Trainee, trainerId: string) {
  const [client, trainer] = await Promise.all([db.clients.get(caller.clientId), db.professionals.get(trainerId)])
  if (!client || !trainer) throw notPartner()
  const chat = clientChat(client, trainer, client)
  // Clients may go on answering a trainer who is no longer assigned to them.
  const isOwn = [caller.teamId, ...caller.trainerIds].includes(trainerId)
  const isOfTeam = trainer.subscriptionData?.teamProfessional === caller.teamId
  if (!isOwn && !(isOfTeam && (await conversationOf(db, chat.pair)))) throw notPartner()
  return { sender: client, receiver: trainer, receivers: 'professionals' as const, ...chat }
}

async function chatWithClient(db: Store, caller: Trainer, clientId: string) {
  const [own, client] = await Promise.all([db.professionals.get(caller.trainerId), db.clients.get(clientId)])
  if (!own || !client) throw notPartner()
  const chat = clientChat(client, own, own)
  // Trainers may go on answering a client who is no longer assigned to them.
  const isOfTeam = client.subscriptionData.professionalId === caller.teamId
  if (!reaches(caller, client) && !(isOfTeam && (await conversationOf(db, chat.pair)))) throw notPartner()
  return { sender: own, receiver: client, receivers: 'clients' as const, ...chat }
}

async function chatWithColleague(db: Store, caller: Trainer, colleagueId: string) {
  const [own, colleague] = await Promise.all([caller.trainerId, colleagueId].map((id) => db.professionals.get(id)))
  if (!own || !colleague) throw notPartner()
  const [collaborator, manager] = caller.role === 'professional' ? [colleague, own] : [own, colleague]
  if (collaborator.subscriptionData.teamProfessional !== manager._id) throw notPartner()
  const chat = teamChat(collaborator, manager, own)
  return { sender: own, receiver: colleague, receivers: 'professionals' as const, ...chat }
}

export const mutations = { addMessage }
