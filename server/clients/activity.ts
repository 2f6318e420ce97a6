import { z } from 'zod'
import { markActive } from '@/both/people'
import { clientOf, reachable } from '@/both/rights'
import { from, missing, oneOf, type Selector } from '@/both/selector'
import type { RecentTask } from '@/collections/calEvents'
import type { Client } from '@/collections/clients'
import { id, instant, text } from '@/server/platform/arguments'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { changeClient } from './shared/change'
import { insertRecentTask } from './shared/recentTasks'
import { withoutTasks } from './shared/teamClients'

/** What clients have just done, and for whom nothing is planned. */

export const activityMethods = {
  getClientsWithoutPlanification: method('trainer', [], (context) =>
    withoutTasks(context, { ...reachable(context.caller), 'subscriptionData.archived': missing })),

  updateLastCalEventCompleted: method('client', [id], async (context, clientId) => {
    await changeClient(context, clientId, markActive)
  }),

  /** Tells the trainers of an activity that the client has just stored; a page cannot tell of one that is not there. */
  registerActivityTaskForClient: method(
    'client',
    [id, z.object({ title: text(500), date: instant })],
    async (context, clientId, { title, date }) => {
      await clientOf(context.db, context.caller, clientId)
      const logged = { clientId, type: 'registerActivity', title, date } as const
      const [event] = await context.db.calEvents.sorted(logged, '-createdAt', 1)
      if (event) await insertRecentTask(context, { _id: clientId }, event)
    },
  ),
}

const feedDays = 30
const longestFeed = 100

export const activityPublications = {
  /** The newest first. */
  allRecentTasks: publication('trainer', [], async ({ caller, follow }) => {
    const firstDay = new Date(Date.now() - feedDays * 24 * 3_600_000).toISOString().slice(0, 10)
    const since: Selector<RecentTask> = { date: from(firstDay) }
    const cut = { order: '-date', limit: longestFeed } as const
    const fields = ['clientId', 'type', 'text', 'date'] as const
    if (caller.role === 'professional') {
      return [query('recentTasks', { professionalId: caller.teamId, ...since }, fields, cut)]
    }
    const clients = await follow<Pick<Client, '_id'>>(query('clients', reachable(caller), ['userId']))
    return [query('recentTasks', { clientId: oneOf(clients.map(({ _id }) => _id)), ...since }, fields, cut)]
  }),
}
