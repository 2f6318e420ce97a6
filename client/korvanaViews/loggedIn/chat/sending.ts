import { userId } from '@/client/platform/accounts/accounts'
import { call, tellRefusal } from '@/client/platform/connection/calls'
import { sentFrom } from '@/client/platform/connection/outbox'
import { draftKey } from '@/client/platform/drafts/kept'
import type { Message } from '@/collections/chat'
import type { Partner } from './partners'

/**
 * Where the text stands that is being written to a partner, and what was refused stands again. By its writer too: the
 * refusal may come when his login has ended, and another may sign in on this page.
 */
export const draftTo = (partnerId: string) => draftKey(userId.value, `message to ${partnerId}`)

/** The server sends no `pair`: only the page's own form of a message has it, which lasts until the answer. */
export const isUnderWay = (message: Message): boolean => !!message.pair

/** What is under way has only this device's time, and will be stored after everything that is there. */
export const asSent = (one: Message, other: Message): number =>
  Number(isUnderWay(one)) - Number(isUnderWay(other))
  || Date.parse(one.createdAt) - Date.parse(other.createdAt)
  || one._id.localeCompare(other._id)

/** The message shows at once, and goes out when there is a connection. */
export function sendText(text: string, { _id, tab }: Partner): void {
  const from = { draft: draftTo(_id), value: text, what: 'tu mensaje' }
  sentFrom(from, () => call('addMessage', text, _id, tab)).catch((error: unknown) => tellRefusal(from, error))
}
