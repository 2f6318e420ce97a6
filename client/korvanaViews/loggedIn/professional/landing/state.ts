import { declareState, persistent } from '@/client/platform/state'

/** What outlasts the editor of the landing page, until its trainer signs out. */
export const landingState = declareState({
  /** What the next save does to a photo's slot: the id of an upload, or "clear". */
  'transformation*': persistent<string>(),
  /** What was changed of the page counts for nothing until somebody edits it again. */
  'isCancelled': persistent<boolean>(),
})
