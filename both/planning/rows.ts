import type { CalEvent } from '@/collections/calEvents'
import type { SessionCopy } from '@/collections/sessions'
import type { Picked } from '../platform/selector'

/** What lists give of an event. */

const inEveryList = ['type', 'title', 'date', 'completed', 'createdAt'] as const

/** In a client's calendar, as their trainers see it. */
export const inCalendar = [...inEveryList, 'clientId', 'commented', 'payload.sessionType'] as const

/** In the client's own agenda. */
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

/** An event as a page has it from any list. `wholeEvent` gives the rest, once that has come. */
export type EventRow =
  | Row<Exclude<CalEvent, SessionEvent>>
  | Row<SessionEvent> & { payload?: SessionCopy | Pick<SessionCopy, 'sessionType'> }

/** Whether all of the event has come, and it is of this type. */
export const isWhole = <Type extends CalEvent['type']>(
  event: EventRow | undefined, type?: Type,
): event is Extract<CalEvent, { type: Type }> => !!event && 'removed' in event && (!type || event.type === type)

/** The session of an event: a trainer's calendar has only its kind. */
export const sessionOf = (event: EventRow | undefined): SessionCopy | undefined =>
  event?.type === 'liveSession' && event.payload && '_id' in event.payload ? event.payload : undefined
