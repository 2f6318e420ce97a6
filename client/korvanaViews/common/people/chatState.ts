import { declareState, persistent } from '@/client/platform/state'

export const chatState = declareState({
  /** The id of the person whose conversation is open. The chat looks up everything else. */
  'selected-chat': persistent<string>(),
})
