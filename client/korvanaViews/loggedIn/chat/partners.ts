import { computed } from 'vue'
import type { ChatTab } from '@/both/chat/partners'
import { hasUnread, partnerIn } from '@/both/chat/sides'
import { properName } from '@/both/people'
import { chatState } from '@/client/korvanaViews/common/people/chatState'
import { hasRole } from '@/client/platform/accounts/accounts'
import { fullName, ownClient, ownTrainer } from '@/client/platform/accounts/people'
import { Clients, Conversations, Professionals } from '@/client/platform/collections'
import { ask } from '@/client/platform/connection/calls'
import type { Conversation } from '@/collections/chat'

/** With whom the signed-in person talks, as far as the page's subscriptions tell. */

export interface Partner {
  _id: string
  name: string
  imgId?: string
  archived?: boolean
  tab: ChatTab
  /** None before the first message. */
  conversation?: Conversation
  isUnread?: boolean
  /** Has left the team, and is no longer there to answer. */
  hasLeft?: boolean
}

export const own = computed(() => ownTrainer.value ?? ownClient.value)
export const ownId = computed(() => own.value?._id ?? '')

/** An owner may have chosen to chat only with the clients assigned to him. */
export const chatWithAll = computed(() =>
  hasRole('professional') && ownTrainer.value?.preferences?.chat?.withAll !== 'no')

const talking = computed(() =>
  Conversations.find()
    .sort((one, other) => Date.parse(other.lastMessageDate) - Date.parse(one.lastMessageDate))
    .flatMap((conversation): Partner | [] => {
      const partner = partnerIn(conversation, ownId.value)
      const tab = 'clientId' in conversation ? 'clients' : 'team'
      const isUnread = hasUnread(conversation, ownId.value)
      if (!partner) return []
      const [name, hasLeft] = [properName(partner.name), conversation.active === false]
      return { ...partner, name, tab, conversation, isUnread, hasLeft }
    }))

/** Those who look after a client; the owner, while nobody is assigned to him. */
const clientsTrainerIds = computed(() => {
  const { collaboratorId = [], professionalId } = ownClient.value?.subscriptionData ?? {}
  return collaboratorId.length ? collaboratorId : [professionalId]
})

/** Listed before any message: collaborators and clients have no other place to write their first one from. */
const silentTrainers = computed(() =>
  Professionals.find(({ _id }) => (ownTrainer.value ? _id !== ownId.value : clientsTrainerIds.value.includes(_id)))
    .filter(({ _id }) => !talking.value.some((partner) => partner._id === _id))
    .map((trainer): Partner => ({
      _id: trainer._id,
      name: fullName(trainer),
      imgId: trainer.personalData.images?.profileId,
      tab: ownTrainer.value ? 'team' : 'clients',
    })))

/** The latest first. */
export const partners = computed(() => [...talking.value, ...silentTrainers.value])

/** The one with whom the chat is open. A client's file opens it before there is a conversation. */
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
