import { Refusal } from '@/both/platform/caller'
import type { CallMarks } from '@/both/platform/protocol'
import { matcher, not, oneOf, type Selector } from '@/both/platform/selector'
import { changedBy } from '@/both/platform/versions'
import { clientOf } from '@/both/rights'
import type { CalEvent } from '@/collections/calEvents'
import type { MemberContext } from '@/server/platform/declare'

const eventGone = () => new Refusal('Este evento ya no existe.')

const known = ['clientId', 'type', 'title', 'date', 'completed', 'payload._id'] as const

const present: Selector<CalEvent> = { removed: not(true) }
/** A task that a trainer removes while the client is doing it can still be completed. */
export const loggable: Selector<CalEvent> = { anyOf: [present, { completed: not(true) }] }

/** What is needed to act on the events, if all of them are of clients whom the caller reaches. */
export async function eventsOf({ db, caller }: MemberContext, eventIds: string[], which = present) {
  const events = await db.calEvents.find({ ...which, _id: oneOf(eventIds) }, known)
  for (const clientId of new Set(events.map((event) => event.clientId))) await clientOf(db, caller, clientId)
  return events
}

export async function eventOf(context: MemberContext, eventId: string, which = present) {
  const [event] = await eventsOf(context, [eventId], which)
  if (!event) throw eventGone()
  return event
}

export type KnownEvent = Awaited<ReturnType<typeof eventOf>>

/** Changes an event as it is at this moment: somebody may have removed or completed it since it was read. */
export async function changeEvent(
  context: MemberContext & CallMarks,
  eventId: string,
  change: (event: CalEvent) => void,
  which = present,
): Promise<void> {
  await context.db.calEvents.update(eventId, (event) => {
    if (!matcher(which)(event)) throw eventGone()
    change(event)
    Object.assign(event, changedBy(context))
  })
}
