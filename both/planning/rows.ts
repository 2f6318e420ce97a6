import type { CalEvent } from '@/collections/calEvents'
import type { SessionCopy } from '@/collections/sessions'
import type { Picked } from '../platform/selector'

/** The fields of an event that lists send. */

const inEveryList = ['type', 'title', 'date', 'completed', 'createdAt'] as const

/** For a client's calendar, as the trainers see it. */
export const inCalendar = [...inEveryList, 'clientId', 'commented', 'payload.sessionType', 'payload.date'] as const

/** For the client's own agenda. */
export const inAgenda = [
  ...inEveryList,
  'workout.name', 'workout.resultGeneral.rpe', 'workout.resultGeneral.compliance', 'workout.resultGeneral.time',
] as const
export const sessionInAgenda = [...inAgenda, 'payload'] as const

type Listed = (typeof inCalendar | typeof inAgenda)[number]
type Row<Event> = Event extends CalEvent
  ? Pick<Event, '_id' | typeof inEveryList[number]> & Partial<Picked<Event, Listed>>
  : never
type SessionEvent = Extract<CalEvent, { type: 'liveSession' }>

/** An event as lists send it to the page. `wholeEvent` returns it with all fields, once they have arrived. */
export type EventRow =
  | Row<Exclude<CalEvent, SessionEvent>>
  | Row<SessionEvent> & { payload?: SessionCopy | Pick<SessionCopy, 'sessionType' | 'date'> }

/** True if all fields of the event have arrived, and the event has this type. Lists leave out `removed`. */
export const isWhole = <Type extends CalEvent['type']>(
  event: EventRow | undefined, type?: Type,
): event is Extract<CalEvent, { type: Type }> => !!event && 'removed' in event && (!type || event.type === type)

/** Returns the session of an event, if it has arrived: a trainer's calendar gets only its kind and start. */
export const sessionOf = (event: EventRow | undefined): SessionCopy | undefined =>
  event?.type === 'liveSession' && event.payload && '_id' in event.payload ? event.payload : undefined
