import { keep, kept } from '../device/database'
import type { Origin } from '../line/outbox'

/** What stands on the device of forms that were neither saved nor discarded, by account and purpose. */
export interface KeptDraft {
  value: unknown
  at: number
  /** It had been sent, and the server did not take it. */
  refusal?: string
}

const drafts = new Map<string, KeptDraft>()

/** Screens fill their fields when they are made, so the router waits for this. */
export const draftsReady = kept<KeptDraft>('drafts').then((found) => {
  // A page that has been quicker knows better.
  for (const [key, draft] of found) if (!drafts.has(key)) drafts.set(key, draft)
})

export const keptDraft = (key: string): KeptDraft | undefined => drafts.get(key)

export function keepDraft(key: string, value: unknown, refusal?: string): void {
  const draft = value === undefined ? undefined : { value, at: Date.now(), refusal }
  if (draft) drafts.set(key, draft)
  else drafts.delete(key)
  void keep('drafts', key, draft)
}

/** What was sent and refused is a draft again, unless a newer one stands there. Says whether it is. */
export async function giveBack({ draft, value }: Origin, refusal: string): Promise<boolean> {
  await draftsReady
  if (keptDraft(draft)) return false
  keepDraft(draft, value, refusal)
  return true
}
