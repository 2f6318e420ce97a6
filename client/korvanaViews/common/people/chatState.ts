import { declareState, persistent } from '@/client/platform/state'

export const chatState = declareState({
  /** The id of the partner with whom the chat is open. All else about him the chat finds by itself. */
  'selected-chat': persistent<string>(),
})
