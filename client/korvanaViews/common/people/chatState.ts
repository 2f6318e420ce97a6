import { declareState, persistent, temporary } from '@/client/platform/state'

/** With whom the chat opens: bars, lists and files of clients all lead there. */
export const chatState = declareState({
  // After a reload the chat finds the other two from this one.
  'selected-chat': persistent<string>(),
  'selected-chat-profile': temporary<{ _id: string; name: string; imgId?: string; archived?: boolean }>(),
  'selected-conversation': temporary<string>(),
})
