import { isWhole } from '@/both/planning/rows'
import { CalEvents } from '@/client/platform/collections'
import type { CalEvent } from '@/collections/calEvents'

/** Returns an event once all its fields are loaded, or nothing if it is not of `type`. Lists load only some fields. */
export function wholeEvent<Type extends CalEvent['type']>(id: string | undefined, type?: Type) {
  const event = CalEvents.get(id)
  return isWhole(event, type) ? event : undefined
}
