import type { ClientConversation, Conversation, TeamConversation } from '@/collections/chat'
import type { Selector } from '../platform/selector'

/** Maps each side of a conversation to the other one. The names of a side's fields begin with it, as `clientName`. */
const opposite = {
  client: 'professional',
  professional: 'client',
  collaborator: 'manager',
  manager: 'collaborator',
} as const

type Side = keyof typeof opposite
type Sides = Partial<ClientConversation & TeamConversation>

const sides = Object.values(opposite)

export const sideOf = (conversation: Sides, personId: string): Side | undefined =>
  sides.find((side) => conversation[`${side}Id`] === personId)

export function hasUnread(conversation: Sides, personId: string): boolean {
  const side = sideOf(conversation, personId)
  return !!side && conversation[`${side}Read`] === false
}

export function setRead(conversation: Sides, personId: string, isRead: boolean): void {
  const side = sideOf(conversation, personId)
  if (side) conversation[`${side}Read`] = isRead
}

/** Returns this person's partner, as the conversation describes them. */
export function partnerIn(conversation: Sides, personId: string) {
  const own = sideOf(conversation, personId)
  if (!own) return undefined
  const side = opposite[own]
  return {
    _id: conversation[`${side}Id`] ?? '',
    name: conversation[`${side}Name`] ?? '',
    imgId: conversation[`${side}Image`],
    archived: side === 'client' && !!conversation.clientArchived,
  }
}

export const conversationOf = (one: string, other: string): Selector<Conversation> =>
  ({ anyOf: sides.map((side) => ({ [`${side}Id`]: one, [`${opposite[side]}Id`]: other })) })

export const unreadBy = (personId: string): Selector<Conversation> =>
  ({ anyOf: sides.map((side) => ({ [`${side}Id`]: personId, [`${side}Read`]: false })) })
