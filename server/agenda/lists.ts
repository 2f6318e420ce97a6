import { z } from 'zod'
import { longestHours } from '@/both/agenda/held'
import type { Trainer } from '@/both/platform/caller'
import { before, between, type Condition, from, not } from '@/both/platform/selector'
import { type Instant, now } from '@/collections/types'
import { count, id, instant, optional } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** Publications of the trainers' agenda. */

/** Selects live sessions: all of the team for its owner, and only their own for a collaborator. */
const sessionsOf = ({ role, teamId, trainerId }: Trainer, date: Condition) =>
  ({ team: teamId, date, removed: not(true), ...role !== 'professional' && { owner: trainerId } })

/** Selects events of the trainers' agenda: the public ones of the team, and the caller's private ones. */
const eventsOf = ({ teamId, trainerId }: Trainer, which: { date: Condition } | { _id: string }) => {
  const anyOf = [{ visibilityPublic: true }, { owner: trainerId }]
  return { ...which, team: teamId, removed: not(true), anyOf }
}

const day = 24 * 3_600_000
/** Days. The page lists one week, and may stay open for another. */
const daysAhead = 15
/** Milliseconds. The calendar shows at most six weeks for a month. */
const longestSpan = 45 * day

const bounds = [optional(instant), optional(instant)] as const
const spanOf = (start?: Instant, end?: Instant) =>
  (start && end && Date.parse(end) - Date.parse(start) <= longestSpan ? between(start, end) : undefined)

export const listPublications = {
  nextEventsProf: publication('trainer', [], ({ caller }) => {
    const coming = between(now(), new Date(Date.now() + daysAhead * day).toISOString())
    return [
      query('liveSessions', sessionsOf(caller, coming)),
      query('calEventsProf', eventsOf(caller, { date: coming })),
    ]
  }),

  allLiveSessionsByMonth: publication('trainer', bounds, ({ caller }, start, end) => {
    const span = spanOf(start, end)
    return span ? [query('liveSessions', sessionsOf(caller, span))] : []
  }),

  allCalEventsProfByMonth: publication('trainer', bounds, ({ caller }, start, end) => {
    const span = spanOf(start, end)
    return span ? [query('calEventsProf', eventsOf(caller, { date: span }))] : []
  }),

  singleEventProf: publication('trainer', [id], ({ caller }, _id) => [
    query('calEventsProf', eventsOf(caller, { _id })),
  ]),

  /**
   * All coming sessions, or the latest `limit` past ones. Sessions that have begun are in both, because the page knows
   * which of them have ended.
   */
  allLiveSessions: publication('trainer', [z.boolean(), count], ({ caller }, isFuture, limit) => [
    isFuture
      ? query('liveSessions', sessionsOf(caller, from(new Date(Date.now() - longestHours * 3_600_000).toISOString())))
      : query('liveSessions', sessionsOf(caller, before(now())), undefined, { order: '-date', limit }),
  ]),
}
