import type { Document } from '@/collections/types'
import { router } from '@/imports/startup/client/router'
import { chatState } from './chatState'

/** Opens the chat with a client or a trainer, whether or not their conversation has begun. */
export async function openChat({ _id }: Document): Promise<void> {
  chatState['selected-chat'] = _id
  await router.push({ name: 'Chat' })
}
