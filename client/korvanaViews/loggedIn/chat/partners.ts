import { computed } from 'vue'
import type { ChatTab } from '@/both/chat/partners'
import { hasUnread, partnerIn } from '@/both/chat/sides'
import { properName } from '@/both/people'
import { inOrder } from '@/both/platform/order'
import { chatState } from '@/client/korvanaViews/common/people/chatState'
import { hasRole } from '@/client/platform/accounts/accounts'
import { fullName, ownClient, ownTrainer } from '@/client/platform/accounts/people'
import { Clients, Conversations, Professionals } from '@/client/platform/collections'
import { ask } from '@/client/platform/connection/calls'
import type { Conversation } from '@/collections/chat'

/** The people with whom the signed-in person can chat, as far as the page's subscriptions know them. */

export interface Partner {
  _id: string
  name: string
  imgId?: string
  archived?: boolean
  tab: ChatTab
  /** Missing before the first message. */
  conversation?: Conversation
  isUnread?: boolean
  /** True once he has left the team, and cannot answer any more. */
  hasLeft?: boolean
}

export const own = computed(() => ownTrainer.value ?? ownClient.value)
export const ownId = computed(() => own.value?._id ?? '')

/** True for an owner who chats with all clients. He may have chosen only those who are assigned to him. */
export const chatWithAll = computed(() =>
  hasRole('professional') && ownTrainer.value?.preferences?.chat?.withAll !== 'no')

const talking = computed(() =>
  inOrder(Conversations.find(), '-lastMessageDate').flatMap((conversation): Partner | [] => {
    const partner = partnerIn(conversation, ownId.value)
    const tab = 'clientId' in conversation ? 'clients' : 'team'
    const isUnread = hasUnread(conversation, ownId.value)
    if (!partner) return []
    const [name, hasLeft] = [properName(partner.name), conversation.active === false]
    return { ...partner, name, tab, conversation, isUnread, hasLeft }
  }))

/** The signed-in client's trainers: those who are assigned to her or, without any, the owner. */
const clientsTrainerIds = computed(() => {
  const { collaboratorId = [], professionalId } = ownClient.value?.subscriptionData ?? {}
  return collaboratorId.length ? collaboratorId : [professionalId]
})

/** Trainers without messages yet. Collaborators and clients have no other place from which to write to them first. */
const trainersWithoutMessages = computed(() =>
  Professionals.find(({ _id }) => (ownTrainer.value ? _id !== ownId.value : clientsTrainerIds.value.includes(_id)))
    .filter(({ _id }) => !talking.value.some((partner) => partner._id === _id))
    .map((trainer): Partner => ({
      _id: trainer._id,
      name: fullName(trainer),
      imgId: trainer.personalData.images?.profileId,
      tab: ownTrainer.value ? 'team' : 'clients',
    })))

/** The chat list, the latest conversation first. */
export const partners = computed(() => [...talking.value, ...trainersWithoutMessages.value])

/** The partner whose conversation is open. A client's file can open it before there are messages. */
export const openPartner = computed((): Partner | undefined => {
  const id = chatState['selected-chat']
  const listed = partners.value.find(({ _id }) => _id === id)
  const client = ownTrainer.value && Clients.get(id)
  if (listed || !client) return listed
  const { _id, imgId, subscriptionData } = client
  return { _id, name: fullName(client), imgId, archived: subscriptionData?.archived, tab: 'clients' }
})

export function closeConversation(): void {
  chatState['selected-chat'] = undefined
}

export function markRead({ _id, conversation }: Partner): void {
  ask('readMessage', _id, ownId.value, conversation?._id).catch(console.warn)
}
