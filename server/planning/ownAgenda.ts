import { z } from 'zod'
import { comingWeek } from '@/both/planning/comingWeek'
import { inAgenda, sessionInAgenda } from '@/both/planning/rows'
import { before, between, from, not, oneOf, type Selector } from '@/both/platform/selector'
import { exercisesOf } from '@/both/training/planned'
import type { CalEvent } from '@/collections/calEvents'
import type { Instant } from '@/collections/types'
import { id, instant, optional } from '@/server/platform/arguments'
import { expectOwn, method, publication, type PublicationContext } from '@/server/platform/declare'
import { type Query, query } from '@/server/platform/live/liveQuery'

/**
 * A client's own agenda. The page says at which instant its today begins: worked out here from its clock, it would be
 * wrong whenever a line that was lost for hours asks again.
 */

type ClientContext = PublicationContext<'client'>

const own = ({ caller }: ClientContext) => ({ clientId: caller.clientId, removed: not(true) })

function weekFrom(today: Instant) {
  const { start, end } = comingWeek(today)
  return between(start, end)
}

/** The page lists a session on the day on which it begins there, which need not be its planner's. */
const zonesApart = 48 * 3_600_000

export const ownAgendaPublications = {
  /**
   * The rows of the events from today on (1), with the coming week whole, or of those before (-1). Without a direction,
   * only whether each of all his events is completed.
   */
  calEvents: publication(
    'client',
    [id, optional(z.literal([1, -1])), optional(instant)],
    async (context, userId, direction, today) => {
      expectOwn(userId, context.caller.accountId)
      const all = own(context)
      if (!direction || !today) return [query('calEvents', all, ['completed'])]

      const side = direction > 0 ? from : before
      const events = { ...all, date: side(today) }
      const beyond = new Date(Date.parse(today) - direction * zonesApart).toISOString()
      return [
        query('calEvents', { ...events, type: not('liveSession') }, inAgenda),
        query('calEvents', { ...events, type: 'liveSession', date: side(beyond) }, sessionInAgenda),
        ...(direction > 0 ? [query('calEvents', { ...events, date: weekFrom(today) })] : []),
      ]
    },
  ),

  /** The exercises of the coming week's workouts. */
  exercisesClient: publication('client', [id, instant], async (context, userId, today) => {
    expectOwn(userId, context.caller.accountId)
    return [await exercisesIn(context, { ...own(context), type: 'workout', date: weekFrom(today) })]
  }),

  /** Further workouts, whole and with their exercises, as they come into sight. */
  workoutsClient: publication('client', [z.array(id).max(500)], async (context, eventIds) => {
    const workouts = { ...own(context), type: 'workout', _id: oneOf(eventIds) } as const
    return [query('calEvents', workouts), await exercisesIn(context, workouts)]
  }),
}

/** A client writes the items of what he completes, so that an id in them proves no right to an exercise. */
async function exercisesIn({ caller, follow }: ClientContext, workouts: Selector<CalEvent>): Promise<Query> {
  const events = await follow(query('calEvents', workouts, ['workout.exercises']))
  const items = events.flatMap((event) => ('workout' in event ? event.workout.exercises : []))
  const ids = items.flatMap(exercisesOf).map((each) => each.exerciseId)
  const readable = [{ team: caller.teamId }, { public: true }]
  return query('exercises', { _id: oneOf([...new Set(ids)].toSorted()), anyOf: readable },
    ['name', 'description', 'url', 'images'])
}

export const ownAgendaMethods = {
  /** Takes the dot from his agenda's tab. */
  markTasksSeen: method('client', [], async ({ db, caller }) => {
    await db.clients.update(caller.clientId, ({ notifications }) => {
      if (notifications) notifications.task = false
    })
  }, { anew: true }),
}
