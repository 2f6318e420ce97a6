import { Refusal } from '@/both/platform/caller'
import type { CallMarks } from '@/both/platform/protocol'
import { matcher, not, oneOf, type Selector } from '@/both/platform/selector'
import { changedBy } from '@/both/platform/versions'
import { clientOf } from '@/both/rights'
import type { CalEvent } from '@/collections/calEvents'
import type { MemberContext } from '@/server/platform/declare'

const eventGone = () => new Refusal('Este evento ya no existe.')

const known = ['clientId', 'type', 'title', 'date', 'completed', 'payload._id'] as const

const notRemoved: Selector<CalEvent> = { removed: not(true) }
/** Events that can be completed: also a task that a trainer has removed while the client was doing it. */
export const loggable: Selector<CalEvent> = { anyOf: [notRemoved, { completed: not(true) }] }

/** Returns the main fields of the events. Refuses if the caller does not reach all of their clients. */
export async function eventsOf({ db, caller }: MemberContext, eventIds: string[], which = notRemoved) {
  const events = await db.calEvents.find({ ...which, _id: oneOf(eventIds) }, known)
  for (const clientId of new Set(events.map((event) => event.clientId))) await clientOf(db, caller, clientId)
  return events
}

export async function eventOf(context: MemberContext, eventId: string, which = notRemoved) {
  const [event] = await eventsOf(context, [eventId], which)
  if (!event) throw eventGone()
  return event
}

export type KnownEvent = Awaited<ReturnType<typeof eventOf>>

/** Changes an event. Checks `which` again, because the event may have been removed or completed since it was read. */
export async function changeEvent(
  context: MemberContext & CallMarks,
  eventId: string,
  change: (event: CalEvent) => void,
  which = notRemoved,
): Promise<void> {
  await context.db.calEvents.update(eventId, (event) => {
    if (!matcher(which)(event)) throw eventGone()
    change(event)
    Object.assign(event, changedBy(context))
  })
}
