import { toastError } from '@/client/platform/dialogs/toasts'
import { call } from '@/client/platform/line/calls'
import { declareState, temporary } from '@/client/platform/state'
import type { Message } from '@/collections/chat'
import { ownId, type Partner } from './partners'

/** What the server has refused, by partner, until it is back in his field: he may no longer be the open one. */
export const refusedTexts = declareState({ 'refused-text/*': temporary<string>() })

/** By its writer too: the refusal may come when his login has ended, and another may sign in on this page. */
export const refusedKey = (partnerId: string) => `refused-text/${ownId.value}/${partnerId}` as const

/** The server sends no `pair`: only the page's own form of a message has it, which lasts until the answer. */
export const isUnderWay = (message: Message): boolean => !!message.pair

/** What is under way has only this device's time, and will be stored after everything that is there. */
export const asSent = (one: Message, other: Message): number =>
  Number(isUnderWay(one)) - Number(isUnderWay(other))
  || Date.parse(one.createdAt) - Date.parse(other.createdAt)
  || one._id.localeCompare(other._id)

/** The message shows at once, and goes out when there is a line. */
export async function sendText(text: string, { _id, tab }: Partner): Promise<void> {
  const refused = refusedKey(_id)
  // Only this page has it so far: the browser asks before a reload.
  const warn = (event: Event) => event.preventDefault()
  addEventListener('beforeunload', warn)
  try {
    await call('addMessage', text, _id, tab)
  } catch (error) {
    toastError(error)
    refusedTexts[refused] = inLines(refusedTexts[refused], text)
  } finally {
    removeEventListener('beforeunload', warn)
  }
}

export const inLines = (...texts: (string | undefined)[]): string => texts.filter(Boolean).join('\n')
