import { declareState, persistent, temporary } from '@/client/platform/state'
import type { PricingColumn } from '@/collections/landing'

/** What outlasts the editor of the landing page, until its trainer signs out. */
export const landingState = declareState({
  /** What the next column will sell. */
  'plan1': temporary<PricingColumn['plan']>(),
  /** What the next save does to a photo's slot: the id of an upload, or "clear". */
  'transformation*': persistent<string>(),
  /** What was changed of the page counts for nothing until somebody edits it again. */
  'isCancelled': persistent<boolean>(),
})
