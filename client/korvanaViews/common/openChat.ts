import { watch } from 'vue'
import { fullName } from '@/client/platform/people'
import { clearState, getState, setState } from '@/client/platform/state'
import { subscribe } from '@/client/platform/subscriptions'
import { Conversations } from '@/collections'
import type { Client } from '@/collections/clients'
import { router } from '@/imports/startup/client/router'

/** Opens the chat on the conversation of the signed-in trainer with a client. */
export async function openChat(client: Client): Promise<void> {
  const { _id, imgId, subscriptionData } = client
  setState('selected-chat', _id)
  setState('selected-chat-profile', { _id, name: fullName(client), imgId, archived: subscriptionData.archived })
  // Never that of somebody else, in which messages would be marked as read.
  clearState('selected-conversation')
  void router.push({ name: 'Chat' })

  const conversation = await conversationWith(_id)
  if (getState('selected-chat') === _id) setState('selected-conversation', conversation)
}

async function conversationWith(client: string): Promise<string | undefined> {
  const { ready, stop } = subscribe('conversationWithClient', [client])
  await new Promise<void>((resolve) => watch(ready, (now) => now && resolve(), { immediate: true }))
  const conversation = Conversations.findOne((each) => 'clientId' in each && each.clientId === client && each.active)
  stop()
  return conversation?._id
}
