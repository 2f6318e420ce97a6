import { userId } from '@/client/platform/accounts/accounts'
import { call, tellRefusal } from '@/client/platform/connection/calls'
import { sentFrom } from '@/client/platform/connection/outbox'
import { draftKey } from '@/client/platform/drafts/kept'
import type { Message } from '@/collections/chat'
import type { Partner } from './partners'

/**
 * Returns the key of the draft to a partner. If a message is refused, its text is there again. The key contains the
 * writer's id, because the refusal may come after his login has ended, when somebody else uses this page.
 */
export const draftTo = (partnerId: string) => draftKey(userId.value, `message to ${partnerId}`)

/** True for a pending message. Only the page's optimistic copy has a `pair`, until the answer comes. */
export const isPending = (message: Message): boolean => !!message.pair

/** Sorts messages as sent. Pending ones come last: they will be stored last, and have only this device's time. */
export const bySending = (one: Message, other: Message): number =>
  Number(isPending(one)) - Number(isPending(other))
  || Date.parse(one.createdAt) - Date.parse(other.createdAt)
  || one._id.localeCompare(other._id)

/** Sends a message. It is shown at once, and leaves the device when there is a connection. */
export function sendText(text: string, { _id, tab }: Partner): void {
  const from = { draft: draftTo(_id), value: text, what: 'tu mensaje' }
  sentFrom(from, () => call('addMessage', text, _id, tab)).catch((error: unknown) => tellRefusal(from, error))
}
