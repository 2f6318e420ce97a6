import { reactive } from 'vue'
import { toastError } from '@/client/platform/dialogs/toasts'
import { call } from '@/client/platform/line/calls'
import { declareState, temporary } from '@/client/platform/state'
import type { Partner } from './partners'

/** What the server has refused, by partner, until it is back in his field: he may no longer be the open one. */
export const refusedTexts = declareState({ 'refused-text/*': temporary<string>() })

/** How many messages to each partner are still on their way. */
export const underWay = reactive(new Map<string, number>())

/** The message shows at once, and goes out when there is a line. */
export async function sendText(text: string, { _id, tab }: Partner): Promise<void> {
  const count = (change: number) => underWay.set(_id, (underWay.get(_id) ?? 0) + change)
  count(1)
  try {
    await call('addMessage', text, _id, tab)
  } catch (error) {
    toastError(error)
    refusedTexts[`refused-text/${_id}`] = inLines(refusedTexts[`refused-text/${_id}`], text)
  } finally {
    count(-1)
  }
}

export const inLines = (...texts: (string | undefined)[]): string => texts.filter(Boolean).join('\n')
