import { isWhole } from '@/both/planning/rows'
import { CalEvents } from '@/client/platform/collections'
import type { CalEvent } from '@/collections/calEvents'

/** Lists leave out most of an event. This gives all of it, of the type that is asked for, once it has come. */
export function wholeEvent<Type extends CalEvent['type']>(id: string | undefined, type?: Type) {
  const event = CalEvents.get(id)
  return isWhole(event, type) ? event : undefined
}
