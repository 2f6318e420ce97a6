import type { Message, VoiceNote } from '@/collections/chat'
import type { Client } from '@/collections/clients'
import type { Professional } from '@/collections/professionals'
import type { Instant } from '@/collections/types'
import { storedName } from '../people'
import { Refusal } from '../platform/caller'
import type { New } from '../platform/store'

/** The records that a message writes: itself, the summary in its conversation, and a mark for the receiver. */

type Person = Client | Professional

const longestText = 10_000

export function expectText(text: string): void {
  if (!text) throw new Refusal('No has escrito nada en el mensaje')
  if (text.length > longestText) throw new Refusal('El mensaje es demasiado largo: caben 10.000 caracteres.')
}

/** Returns `at`, or a moment after the last message: neither equal times nor a slow clock may change their order. */
export const timeAfter = (last: Instant | undefined, at: Instant): Instant =>
  (last && last >= at ? new Date(Date.parse(last) + 1).toISOString() : at)

export const pairOf = (one: string, other: string): string => [one, other].sort().join(' ')

export function newMessage(said: string | VoiceNote, from: string, to: string, createdAt: Instant): New<Message> {
  const content = typeof said === 'string'
    ? { content: said }
    : { type: said.type, duration: said.duration, content: said.id }
  return { from: { _id: from }, to: { _id: to }, pair: pairOf(from, to), createdAt, seen: false, ...content }
}

/** Returns the fields of a conversation that describe its last message. */
export function summaryOf({ type, content, duration = '', createdAt }: New<Message>) {
  const lastMessageText = type ? { type, id: content, duration } : content
  return { updatedAt: createdAt, lastMessageDate: createdAt, lastMessageText, type, active: true }
}

/** Returns the id of a pair's conversation. Two people who write their first messages at once make the same one. */
export const conversationId = (pair: Record<string, string>): string => Object.values(pair).join('-')

export function markChat(person: Person): void {
  person.notifications = { ...person.notifications, chat: true }
}

/** Returns the ids of both people, and the fields about them. The sender has read everything, the receiver has not. */
export function clientChat(client: Client, trainer: Professional, sender: Person) {
  const pair = { clientId: client._id, professionalId: trainer._id }
  const partners = {
    clientName: storedName(client),
    clientImage: client.imgId,
    clientArchived: client.subscriptionData.archived,
    clientRead: sender === client,
    professionalName: storedName(trainer),
    professionalImage: trainer.personalData.images?.profileId,
    professionalRead: sender === trainer,
    ...pair,
  }
  return { pair, partners }
}

export function teamChat(collaborator: Professional, manager: Professional, sender: Person) {
  const pair = { collaboratorId: collaborator._id, managerId: manager._id }
  const partners = {
    collaboratorName: storedName(collaborator),
    collaboratorImage: collaborator.personalData.images?.profileId,
    collaboratorRead: sender === collaborator,
    managerName: storedName(manager),
    managerImage: manager.personalData.images?.profileId,
    managerRead: sender === manager,
    ...pair,
  }
  return { pair, partners }
}
