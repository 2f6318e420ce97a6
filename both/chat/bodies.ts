import type { VoiceNote } from '@/collections/chat'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import type { Body } from '../body'
import { Refusal, type Trainee, type Trainer } from '../caller'
import { expectVoiceNote } from '../namedFiles'
import { fullName } from '../people'
import { clientOf } from '../rights'
import { upsert } from '../store'

type Person = Client | Professional

/** Where trainers look for a partner. */
export type ChatTab = 'clients' | 'team'

/** One of many equal messages rings no phone. */
async function addMessage(
  body: Body<Trainer | Trainee>,
  content: string | VoiceNote,
  partnerId: string,
  tab?: ChatTab,
  isOneOfMany = false,
): Promise<void> {
  const { db, newId, server } = body
  const messageId = newId()
  const { sender, receiver, receivers, pair, partners } = await chatWith(body, partnerId, tab)
  const isText = typeof content === 'string'
  if (!isText) await expectVoiceNote(body, content.id)
  const sentAt = now()

  await db[receivers].update(receiver._id, (person: Person) => {
    person.notifications = { ...person.notifications, chat: true }
  })

  const conversation = await db.conversations.findOne(pair)
  await upsert(db.conversations, {
    // Partners who write their first messages at once make the same one.
    _id: conversation?._id ?? Object.values(pair).join('-'),
    ...partners,
    updatedAt: sentAt,
    lastMessageDate: sentAt,
    lastMessageText: content,
    type: isText ? undefined : content.type,
    active: true,
  })

  await db.messages.insert({
    _id: messageId,
    ...(isText ? { content } : { type: content.type, duration: content.duration, content: content.id }),
    from: { _id: sender._id },
    to: { _id: receiver._id },
    createdAt: sentAt,
    seen: false,
  })

  if (isOneOfMany) return
  const name = fullName(sender)
  const [icon, text] = isText ? ['💬', content] : ['🎤', 'Mensaje de voz']
  server.NtfGeneric(receiver.userId, name, `${icon}${name}`, text, 'Chat')
}

/** The two who write to each other, and what their conversation says of them. */
async function chatWith({ db, caller }: Body<Trainer | Trainee>, partnerId: string, tab?: ChatTab) {
  const notPartner = () => new Refusal('No puedes escribir a esta persona.')

  if (caller.kind === 'client') {
    const [client, trainer] = await Promise.all([db.clients.get(caller.clientId), db.professionals.get(partnerId)])
    if (!client || !trainer || ![caller.teamId, ...caller.trainerIds].includes(partnerId)) throw notPartner()
    const chat = clientChat(client, trainer, client)
    return { sender: client, receiver: trainer, receivers: 'professionals' as const, ...chat }
  }

  const own = await db.professionals.get(caller.trainerId)
  if (!own || !tab) throw notPartner()
  if (tab === 'clients') {
    const client = await clientOf(db, caller, partnerId)
    return { sender: own, receiver: client, receivers: 'clients' as const, ...clientChat(client, own, own) }
  }

  const colleague = await db.professionals.get(partnerId)
  if (!colleague) throw notPartner()
  const [collaborator, manager] = caller.role === 'professional' ? [colleague, own] : [own, colleague]
  if (collaborator.subscriptionData.teamProfessional !== manager._id) throw notPartner()
  const chat = teamChat(collaborator, manager, own)
  return { sender: own, receiver: colleague, receivers: 'professionals' as const, ...chat }
}

/** The sender has read everything, the other has not. */
function clientChat(client: Client, trainer: Professional, sender: Person) {
  const pair = { clientId: client._id, professionalId: trainer._id }
  const partners = {
    ...pair,
    clientName: fullName(client),
    clientImage: client.imgId,
    clientArchived: client.subscriptionData.archived,
    clientRead: sender === client,
    professionalName: fullName(trainer),
    professionalImage: trainer.personalData.images?.profileId,
    professionalRead: sender === trainer,
  }
  return { pair, partners }
}

function teamChat(collaborator: Professional, manager: Professional, sender: Person) {
  const pair = { collaboratorId: collaborator._id, managerId: manager._id }
  const partners = {
    ...pair,
    collaboratorName: fullName(collaborator),
    collaboratorImage: collaborator.personalData.images?.profileId,
    collaboratorRead: sender === collaborator,
    managerName: fullName(manager),
    managerImage: manager.personalData.images?.profileId,
    managerRead: sender === manager,
  }
  return { pair, partners }
}

export const bodies = { addMessage }
