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
 * A client's own agenda. Pages send the instant at which their today begins. Calculated here, it could be another day
 * than the page shows, when the page subscribes again after hours without a connection.
 */

type ClientContext = PublicationContext<'client'>

const own = ({ caller }: ClientContext) => ({ clientId: caller.clientId, removed: not(true) })

function weekFrom(today: Instant) {
  const { start, end } = comingWeek(today)
  return between(start, end)
}

/** Milliseconds. A session is listed on the client's local day, which may differ from that of the trainer. */
const zonesApart = 48 * 3_600_000

export const ownAgendaPublications = {
  /**
   * Events from today on (1), those of the coming week with all fields, or earlier ones (-1). Without a direction, only
   * whether each event is completed.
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

  /** Further workouts with all fields, and their exercises, as they come into view. */
  workoutsClient: publication('client', [z.array(id).max(500)], async (context, eventIds) => {
    const workouts = { ...own(context), type: 'workout', _id: oneOf(eventIds) } as const
    return [query('calEvents', workouts), await exercisesIn(context, workouts)]
  }),
}

/** Queries the exercises of workouts. Clients write their items, so an id in them gives no right to an exercise. */
async function exercisesIn({ caller, follow }: ClientContext, workouts: Selector<CalEvent>): Promise<Query> {
  const events = await follow(query('calEvents', workouts, ['workout.exercises']))
  const items = events.flatMap((event) => ('workout' in event ? event.workout.exercises : []))
  const ids = items.flatMap(exercisesOf).map((each) => each.exerciseId)
  const readable = [{ team: caller.teamId }, { public: true }]
  return query('exercises', { _id: oneOf([...new Set(ids)].toSorted()), anyOf: readable },
    ['name', 'description', 'url', 'images'])
}

export const ownAgendaMethods = {
  /** Removes the dot from the agenda's tab. */
  markTasksSeen: method('client', [], async ({ db, caller }) => {
    await db.clients.update(caller.clientId, ({ notifications }) => {
      if (notifications) notifications.task = false
    })
  }, { anew: true }),
}
