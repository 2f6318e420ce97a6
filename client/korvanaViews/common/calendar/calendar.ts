import dayjs from 'dayjs'
import { allDay, type CalEvent } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import type { DateValue } from '@/imports/startup/client/helpers/template/date-time'
import { plannedDay } from './days'
import { eventTypes } from './eventTypes'

/** A record as the calendars draw it. Colours may end in " !important", icons are classes of the icon font. */
export interface EventObject {
  title: string
  start: Date
  end?: Date
  allDay: boolean
  /** The mark of a workout on which the client commented. */
  report?: string | false
  backgroundColor: string
  borderColor: string
  textColor: string
  icon?: string
  /** The icon of what it is, for phones: `icon` tells how it stands. */
  sign?: string
  /** The sign and the first word of the title say all. */
  isPlain?: boolean
  /** The record's `_id`. */
  eventoID: string
  eventoType?: AgendaType
  /** Sorts the elements of one day, highest first. */
  order?: string
}

const filled = (color: string) => ({ backgroundColor: color, borderColor: color })

const DOT = 'fas fa-circle mx-1'
const PLACE = 'fas fa-map-marker-alt mx-1'
const CAMERA = 'fas fa-video mx-1'
const sessionIcon = (session: object = {}) =>
  'sessionType' in session && session.sessionType === 'face2face' ? PLACE : CAMERA

/** The icon of what an event is. */
export const signOf = ({ type, payload }: Pick<CalEvent, 'type'> & { payload?: object }): string =>
  (type === 'liveSession' ? sessionIcon(payload) : `fas fa-${eventTypes[type].icon}`)

// The client's calendar, as the trainer plans it

interface ClientEvent {
  _id: string
  type: string
  title: string
  date: Instant
  completed?: boolean
  commented?: boolean
  /** Of a live session: the session. */
  payload?: object
}

const CLIENT_EVENTS = new Map(Object.entries(eventTypes))

/** The element of an event of a client's calendar, nothing for a type that it does not show. */
export function generateEventElement(event: ClientEvent): EventObject | undefined {
  const look = CLIENT_EVENTS.get(event.type)
  if (!look) return undefined

  const [icon, pending] = event.type === 'liveSession'
    ? [sessionIcon(event.payload), 'calEventWhite']
    : [DOT, 'color-future']
  return {
    title: event.title || look.name,
    start: plannedDay(event.date),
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
  /** In minutes. */
  duration: number
  sessionType?: string
}

/** The element of a live session or of an event of the trainer's own. */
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

/** The same for the phone's agenda, which only marks that a day holds something. */
export function generateEventElementBySession_mobile(record: AgendaRecord, type: AgendaType): EventObject {
  const element = { ...generateEventElementBySession(record, type), title: '' }
  return type === 'liveSession' ? { ...element, icon: `${DOT} liveSessionColor` } : element
}

// Weekly repetition

/**
 * The dates of a task that repeats on the marked weekdays (0 = Sunday) for some weeks, every so many weeks.
 *
 * The start comes first, then each weekday's dates, so the list is not in order of time. All dates keep the start's
 * local time of day, also across a change of summer time.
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
  // "Every 0 weeks" repeats the start itself.
  if (daysAfterStart[1] === 0) daysAfterStart.shift()
  return daysAfterStart.map((days) => first.add(days, 'day').toISOString())
}
