import { z } from 'zod'
import { longestHours } from '@/both/agenda/held'
import type { Trainer } from '@/both/platform/caller'
import { before, between, type Condition, from, not } from '@/both/platform/selector'
import { type Instant, now } from '@/collections/types'
import { count, id, instant, optional } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

/** What stands in a trainer's agenda. */

/** The owner overlooks the sessions of the whole team; a collaborator has those that he has planned. */
const sessionsOf = ({ role, teamId, trainerId }: Trainer, date: Condition) =>
  ({ team: teamId, date, removed: not(true), ...role !== 'professional' && { owner: trainerId } })

/** A public event is for the whole team, a private one for its author alone. */
const eventsOf = ({ teamId, trainerId }: Trainer, which: { date: Condition } | { _id: string }) => {
  const anyOf = [{ visibilityPublic: true }, { owner: trainerId }]
  return { ...which, team: teamId, removed: not(true), anyOf }
}

const day = 24 * 3_600_000
/** The page lists one week, and may stay open for another. */
const daysAhead = 15
/** A month is drawn with six weeks at most. */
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

  /** All that are to come, or the latest so many of those that were. The page tells which of those begun have ended. */
  allLiveSessions: publication('trainer', [z.boolean(), count], ({ caller }, isFuture, limit) => [
    isFuture
      ? query('liveSessions', sessionsOf(caller, from(new Date(Date.now() - longestHours * 3_600_000).toISOString())))
      : query('liveSessions', sessionsOf(caller, before(now())), undefined, { order: '-date', limit }),
  ]),
}
