import type { AgendaEntry } from '@/both/agenda/mutations'
import { dayOf, minutesOf, startOf } from '@/both/agenda/times'
import { dayText } from '@/client/korvanaViews/common/calendar/days'
import { noRepetition, type Repetition, type When } from '@/client/korvanaViews/common/tasks/repetition'
import { newSession, type SessionDraft } from '@/client/korvanaViews/common/tasks/session'
import { allDay } from '@/collections/calEvents'
import type { LiveSession } from '@/collections/sessions'
import type { Instant } from '@/collections/types'
import { formatHour } from '@/imports/startup/client/helpers/template/date-time'

/** Between the records of the agenda and what is typed in their editors. */

const whenOf = (start: Instant): When => ({ date: dayText(start), time: formatHour(start) })

/** Now, or the hour that was pressed in the week. */
function proposed(day: Instant): When {
  const { date, time } = whenOf(day)
  return { date, time: day === dayOf(date) ? formatHour() : time }
}

/** A start that was not touched stays the instant that it is: one hour of the year comes twice. */
function startAt({ date, time }: When, before?: Instant): Instant {
  return before && dayText(before) === date && formatHour(before) === time ? before : startOf(date, time)
}

/** 90 minutes are "01:30". */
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

/** An event of the whole day stays so until it is given a duration. */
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
  /** By everybody, by those with one of the `tags`, or by nobody. */
  bookable: '' | 'true' | 'trueTag' | 'false'
  limit?: number
  tags: string[]
  selectedClients: string[]
  /** Whose it is, once it is stored. */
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

/** A session that is not moved keeps its day, also when it is edited from another time zone. */
export function timesOf(plan: SessionPlan, edited?: LiveSession): { day: Instant; date: Instant } {
  const date = startAt(plan, edited?.date)
  return { date, day: date === edited?.date ? edited.day : dayOf(plan.date) }
}
