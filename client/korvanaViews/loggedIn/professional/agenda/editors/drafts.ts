import type { AgendaEntry } from '@/both/agenda/mutations'
import { dayOf, minutesOf, startOf } from '@/both/agenda/times'
import { dayText } from '@/client/korvanaViews/common/calendar/days'
import { noRepetition, type Repetition, type When } from '@/client/korvanaViews/common/tasks/repetition'
import { newSession, type SessionDraft } from '@/client/korvanaViews/common/tasks/session'
import { allDay } from '@/collections/calEvents'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'
import { formatHour } from '@/imports/startup/client/helpers/template/date-time'

/** Converts the agenda's records to the values of their forms, and back. */

const whenOf = (start: Instant): When => ({ date: dayText(start), time: formatHour(start) })

/** Returns the initial date and time: the hour that was pressed in the week view, or otherwise the current time. */
function proposed(day: Instant): When {
  const { date, time } = whenOf(day)
  return { date, time: day === dayOf(date) ? formatHour() : time }
}

/** Returns the start. An unchanged one stays the same instant, because one hour of the year occurs twice. */
function startAt({ date, time }: When, before?: Instant): Instant {
  return before && dayText(before) === date && formatHour(before) === time ? before : startOf(date, time)
}

/** Returns the time for a number of minutes: "01:30" for 90. */
export const clockOf = (minutes: number): string =>
  [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')

// Own events

interface EventDraft extends When {
  title: string
  details: string
  duration: string
  visibility: 'public' | 'private'
  repetition: Repetition
}

export const newEventDraft = (day: Instant): EventDraft =>
  ({ ...proposed(day), title: '', details: '', duration: '00:00', visibility: 'public', repetition: noRepetition() })

export const eventDraftOf = ({ title, details, date, duration, visibilityPublic }: AgendaEntry): EventDraft => ({
  ...whenOf(date), title, details,
  duration: clockOf(duration === allDay ? 0 : duration),
  visibility: visibilityPublic ? 'public' : 'private',
  repetition: noRepetition(),
})

/** Returns the record for a draft. An all-day event stays one until it is given a duration. */
export function entryOf(draft: EventDraft, edited?: AgendaEntry): AgendaEntry {
  const minutes = minutesOf(draft.duration)
  return {
    title: draft.title,
    details: draft.details,
    date: startAt(draft, edited?.date),
    duration: edited?.duration === allDay && !minutes ? allDay : minutes,
    visibilityPublic: draft.visibility === 'public',
  }
}

// Live sessions

export interface SessionPlan extends SessionDraft, When {
  /** Who can book the session: everybody, clients with one of the `tags`, or nobody. */
  bookable: '' | 'true' | 'trueTag' | 'false'
  limit?: number
  tags: string[]
  selectedClients: string[]
  /** The id of the session's trainer, once the session is stored. */
  owner?: string
  repetition: Repetition
}

export const newSessionPlan = (day: Instant): SessionPlan => ({
  ...newSession({ sessionType: 'online' }), ...proposed(day),
  bookable: '', tags: [], selectedClients: [], repetition: noRepetition(),
})

export function sessionPlanOf(session: LiveSession): SessionPlan {
  const { title, details, sessionType, joinURL } = session
  const source = session.source ?? (sessionType === 'online' ? 'live' : undefined)
  const tags = session.tags === 'public' ? [] : [...session.tags]
  const restricted = tags.length ? 'trueTag' : 'false'
  return {
    ...whenOf(session.date), title, details, sessionType, source, tags,
    ...source === 'session' ? { video: joinURL, link: '' } : { link: joinURL },
    duration: clockOf(session.duration),
    bookable: session.public ? 'true' : restricted,
    limit: Number(session.limit),
    selectedClients: [...session.participants],
    owner: session.owner,
    repetition: noRepetition(),
  }
}

/** Returns the session's day and start. If it is not moved, it keeps its day, even when edited in another time zone. */
export function timesOf(plan: SessionPlan, edited?: LiveSession): { day: Instant; date: Instant } {
  const date = startAt(plan, edited?.date)
  return { date, day: date === edited?.date ? edited.day : dayOf(plan.date) }
}
