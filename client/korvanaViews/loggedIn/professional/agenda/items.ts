import dayjs from 'dayjs'
import { midnightBefore } from '@/both/agenda/times'
import {
  type EventObject, generateEventElementBySession, generateEventElementBySession_mobile,
} from '@/client/korvanaViews/common/calendar/calendar'
import { addDays, type DayRange, dayText, isWithin } from '@/client/korvanaViews/common/calendar/days'
import { allDay, type CalEventProf } from '@/collections/calEvents'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'

/** The items of the agenda, and how they are grouped by day. */

export type DayEventItem = (LiveSession & { type: 'liveSession' }) | (CalEventProf & { type: 'calEventProf' })
export type ItemType = DayEventItem['type']

export interface DayEventGroup {
  /** Midnight at the start of the day. */
  dateGroup: Instant
  eventsOfDateGroup: DayEventItem[]
}

/** Returns sessions and events, sorted by their start. If both start together, the session comes first. */
export const itemsOf = (sessions: LiveSession[], events: CalEventProf[]): DayEventItem[] =>
  [
    ...sessions.map((session) => ({ ...session, type: 'liveSession' as const })),
    ...events.map((event) => ({ ...event, type: 'calEventProf' as const })),
  ]
    .filter(({ removed }) => !removed)
    .sort((one, other) => Date.parse(one.date) - Date.parse(other.date))

export const weekFrom = (start: Instant): DayRange => ({ start, end: addDays(start, 7) })

export function byDay(items: DayEventItem[], range: DayRange): DayEventGroup[] {
  const days = new Map<Instant, DayEventItem[]>()
  for (const item of items.filter(({ date }) => isWithin(date, range))) {
    const day = midnightBefore(item.date)
    days.set(day, [...days.get(day) ?? [], item])
  }
  return [...days].map(([dateGroup, eventsOfDateGroup]) => ({ dateGroup, eventsOfDateGroup }))
}

/** Returns "Hoy", "Mañana" or the day of the week. */
export function nearDayName(day: Instant, at: Instant): string {
  const near = { [dayText(at)]: 'Hoy', [dayText(addDays(at, 1))]: 'Mañana' }
  return near[dayText(day)] ?? dayjs(day).format('dddd')
}

export function badgeOf(item: DayEventItem): string {
  if (item.type === 'liveSession') return item.sessionType === 'online' ? 'ONLINE' : 'PRESENCIAL'
  return item.visibilityPublic ? 'PÚBLICO' : 'PRIVADO'
}

/** Returns the titles of all-day items in the range, each with the numbers of its days, such as "24, 28–31". */
export function wholeDaysOf(items: DayEventItem[], range: DayRange): Map<string, string> {
  const found = new Map<string, { first: Instant; last: Instant }[]>()
  for (const { title, date, duration } of items) {
    if (duration !== allDay || !isWithin(date, range)) continue
    const stretches = found.get(title) ?? []
    const stretch = stretches.at(-1)
    if (stretch && dayText(date) <= dayText(addDays(stretch.last, 1))) stretch.last = date
    else found.set(title, [...stretches, { first: date, last: date }])
  }
  const numbersOf = (days: Instant[]) => [...new Set(days.map((day) => dayjs(day).date()))].join('–')
  return new Map([...found].map(([title, stretches]) =>
    [title, stretches.map(({ first, last }) => numbersOf([first, last])).join(', ')]))
}

const createdAt = (item: DayEventItem) => (item.type === 'liveSession' ? item.createdAt : item.createtAt)

/** Returns the calendar's events. On a phone, a day has room for one mark of each kind, taken from the newest item. */
export function createEventSource(items: DayEventItem[], isNarrow: boolean): EventObject[] {
  if (!isNarrow) return items.map((item) => generateEventElementBySession(item, item.type))
  const oldestFirst = items.toSorted((one, other) => Date.parse(createdAt(one)) - Date.parse(createdAt(other)))
  const marks = new Map(oldestFirst.map((item) => [`${item.type} ${dayText(item.date)}`, item]))
  // Without `end`, because the mark would otherwise extend into the next day.
  return [...marks.values()]
    .map((item) => ({ ...generateEventElementBySession_mobile(item, item.type), end: undefined }))
}
