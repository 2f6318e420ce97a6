import { watch } from 'vue'
import { fullName } from '@/client/platform/accounts/people'
import { Conversations } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/line/subscriptions'
import type { Client } from '@/collections/clients'
import { router } from '@/imports/startup/client/router'
import { chatState } from './chatState'

/** Opens the chat on the conversation of the signed-in trainer with a client. */
export async function openChat(client: Client): Promise<void> {
  const { _id, imgId, subscriptionData } = client
  chatState['selected-chat'] = _id
  chatState['selected-chat-profile'] = { _id, name: fullName(client), imgId, archived: subscriptionData.archived }
  // Never that of somebody else, in which messages would be marked as read.
  chatState['selected-conversation'] = undefined
  void router.push({ name: 'Chat' })

  const conversation = await conversationWith(_id)
  if (chatState['selected-chat'] === _id) chatState['selected-conversation'] = conversation
}

async function conversationWith(client: string): Promise<string | undefined> {
  const { ready, stop } = subscribe('conversationWithClient', [client])
  await new Promise<void>((resolve) => watch(ready, (now) => now && resolve(), { immediate: true }))
  const conversation = Conversations.findOne((each) => 'clientId' in each && each.clientId === client && each.active)
  stop()
  return conversation?._id
}
