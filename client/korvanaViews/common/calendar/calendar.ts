import dayjs from 'dayjs'
import { allDay, type CalEvent } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'
import { dayOfEvent } from './days'
import { eventTypes } from './eventTypes'

/** An event as the calendars show it. Colours may end in " !important", icons are classes of the icon font. */
export interface EventObject {
  title: string
  start: Date
  end?: Date
  allDay: boolean
  /** The icon of a workout on which the client has commented. */
  report?: string | false
  backgroundColor: string
  borderColor: string
  textColor: string
  icon?: string
  /** The icon of the event's type, for phones. Beside it, `icon` shows the status. */
  typeIcon?: string
  /** True if the icon and the first word of the title say enough on a phone. */
  isPlain?: boolean
  /** The record's `_id`. */
  eventoID: string
  eventoType?: AgendaType
  /** Sort key within a day, highest first. */
  order?: string
}

const filled = (color: string) => ({ backgroundColor: color, borderColor: color })

const DOT = 'fas fa-circle mx-1'
const PLACE = 'fas fa-map-marker-alt mx-1'
const CAMERA = 'fas fa-video mx-1'
const sessionIcon = (session: object = {}) =>
  'sessionType' in session && session.sessionType === 'face2face' ? PLACE : CAMERA

/** Returns the icon of an event's type. */
export const typeIconOf = ({ type, payload }: Pick<CalEvent, 'type'> & { payload?: object }): string =>
  (type === 'liveSession' ? sessionIcon(payload) : `fas fa-${eventTypes[type].icon}`)

// The client's calendar, as the trainer plans it

interface ClientEvent {
  _id: string
  type: string
  title: string
  date: Instant
  completed?: boolean
  commented?: boolean
  /** The session, if the event is a live session. */
  payload?: object
}

const CLIENT_EVENTS = new Map(Object.entries(eventTypes))

/** Returns the calendar element of a client's event, or nothing for a type that the calendar does not show. */
export function generateEventElement(event: ClientEvent): EventObject | undefined {
  const look = CLIENT_EVENTS.get(event.type)
  if (!look) return undefined

  const [icon, pending] = event.type === 'liveSession'
    ? [sessionIcon(event.payload), 'calEventWhite']
    : [DOT, 'color-future']
  return {
    title: event.title || look.name,
    start: dayOfEvent(event),
    allDay: true,
    ...event.type === 'workout' && { report: !!event.commented && 'fas fa-comment-dots mr-1 color-black' },
    ...filled(look.color),
    icon: `${icon} ${event.completed ? 'gr-color-compliance' : pending}`,
    eventoID: event._id,
    order: look.order,
    isPlain: look.isPlain,
    textColor: '#FFF !important',
  }
}

// The trainer's own agenda

type AgendaType = 'liveSession' | 'calEventProf'

interface AgendaRecord {
  _id: string
  title: string
  date: Instant
  /** Minutes. */
  duration: number
  sessionType?: string
}

/** Returns the calendar element of a live session, or of an event of the trainer's own. */
export function generateEventElementBySession(record: AgendaRecord, type: AgendaType): EventObject {
  const element = { title: record.title, start: new Date(record.date), eventoID: record._id, eventoType: type }
  if (type === 'calEventProf' && record.duration === allDay) {
    return { ...element, allDay: true, ...filled('#ad1456'), textColor: '#FFF !important' }
  }
  return {
    ...element,
    end: dayjs(record.date).add(record.duration, 'minute').toDate(),
    allDay: false,
    ...filled('#FFF !important'),
    textColor: '#4A4A4A !important',
    icon: type === 'liveSession' ? `${sessionIcon(record)} liveSessionColor` : `${DOT} calEventProfColor`,
  }
}

/** Like `generateEventElementBySession`, but untitled: a phone's agenda only marks the days that hold something. */
export function generateEventElementBySession_mobile(record: AgendaRecord, type: AgendaType): EventObject {
  const element = { ...generateEventElementBySession(record, type), title: '' }
  return type === 'liveSession' ? { ...element, icon: `${DOT} liveSessionColor` } : element
}

// Weekly repetition

/**
 * Returns the dates of a task that repeats on the marked weekdays (0 = Sunday): `weeks` times on each, at intervals of
 * `every` weeks.
 *
 * The start comes first, then the dates of each weekday, so the list is not in order of time. All dates keep the
 * start's local time of day, even across a change of summer time.
 */
export function getArrayDatesRepetition(
  every: number | string,
  weeks: number | string,
  weekDays: readonly (boolean | null | undefined)[] | null | undefined,
  start: DateValue,
): Instant[] {
  const first = dayjs(start ?? undefined)
  const daysAfterStart = [0]
  weekDays?.forEach((marked, weekday) => {
    if (!marked) return
    const offset = (weekday + 7 - first.day()) % 7
    if (offset > 0) daysAfterStart.push(offset)
    for (let week = 1; week < Number(weeks); week++) daysAfterStart.push(offset + week * 7 * Number(every))
  })
  // With an interval of 0 weeks, the start would be in the list twice.
  if (daysAfterStart[1] === 0) daysAfterStart.shift()
  return daysAfterStart.map((days) => first.add(days, 'day').toISOString())
}
