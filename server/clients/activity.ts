import { z } from 'zod'
import { markActive } from '@/both/people'
import { inOrder } from '@/both/platform/order'
import { type Condition, from, missing, oneOf, type Selector } from '@/both/platform/selector'
import { clientOf, reachable } from '@/both/rights'
import type { RecentTask } from '@/collections/calEvents'
import { now } from '@/collections/types'
import { id, instant, text } from '@/server/platform/arguments'
import { batchesOf } from '@/server/platform/database/batches'
import type { ServerStore } from '@/server/platform/database/store'
import { method, publication } from '@/server/platform/declare'
import type { Job } from '@/server/platform/jobs'
import { query } from '@/server/platform/live/liveQuery'
import { changeClient } from './shared/change'
import { insertRecentTask } from './shared/recentTasks'
import { withoutTasks } from './shared/teamClients'

/** The latest activity of clients, and clients for whom nothing is planned. */

export const activityMethods = {
  getClientsWithoutPlanification: method('trainer', [], (context) =>
    withoutTasks(context, { ...reachable(context.caller), 'subscriptionData.archived': missing }), { fleeting: true }),

  updateLastCalEventCompleted: method('client', [id], async (context, clientId) => {
    await changeClient(context, clientId, (client) => markActive(client, context.at))
  }),

  /** Adds an activity to the trainers' feed, if the client has stored it and it is not there already. */
  registerActivityTaskForClient: method(
    'client',
    [id, z.object({ title: text(500), date: instant })],
    async (context, clientId, { title, date }) => {
      await clientOf(context.db, context.caller, clientId)
      const logged = { clientId, type: 'registerActivity', title, date } as const
      const [event] = inOrder(await context.db.calEvents.find(logged, ['type', 'title', 'createdAt']), '-createdAt')
      const heard = { clientId, type: 'registerActivity', text: title, date: from(event?.createdAt ?? now()) } as const
      if (event && !await context.db.recentTasks.count(heard)) await insertRecentTask(context, { _id: clientId }, event)
    },
  ),
}

const feedDays = 30
const longestFeed = 100

/** Returns a span that is long enough to fill the feed. In a large studio this saves sorting a whole month. */
async function newest({ recentTasks }: ServerStore, his: Selector<RecentTask>): Promise<Condition> {
  const since = (days: number) => from(new Date(Date.now() - days * 24 * 3_600_000).toISOString().slice(0, 10))
  for (const days of [1, 7]) {
    if (await recentTasks.count({ ...his, date: since(days) }) >= longestFeed) return since(days)
  }
  return since(feedDays)
}

/** Deletes entries that are too old for the feed. */
export const sweepFeed: Job = {
  at: '40 2 * * *',
  catchUpHours: 24,
  async run(services, due) {
    const end = new Date(due.getTime() - (feedDays + 1) * 24 * 3_600_000).toISOString()
    for await (const batch of batchesOf<string>(services, 'recentTasks', `doc ->> 'date'`)) {
      const old = batch.filter(({ found }) => found < end).map(({ id }) => id)
      if (old.length) await services.db.recentTasks.removeAll({ _id: oneOf(old) })
    }
  },
}

export const activityPublications = {
  /** The feed of what clients have done, the newest first. */
  allRecentTasks: publication('trainer', [], async ({ db, caller, follow }) => {
    const ofCaller = async (): Promise<Selector<RecentTask>> => {
      if (caller.role === 'professional') return { professionalId: caller.teamId }
      const clients = await follow(query('clients', reachable(caller), ['userId']))
      return { clientId: oneOf(clients.map(({ _id }) => _id)) }
    }
    const his = await ofCaller()
    const cut = { order: '-date', limit: longestFeed } as const
    return [query('recentTasks', { ...his, date: await newest(db, his) }, ['clientId', 'type', 'text', 'date'], cut)]
  }),
}
