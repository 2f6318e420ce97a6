import { now } from '@/collections/types'
import { limit } from '@/server/platform/limits/limits'
import type { Operations } from '@/server/platform/services'

/** Entries of one client in the trainers' feed. More would leave no room for those of others. */
const newsOfClient = limit('news of a client', { most: 25, per: 'day', reason: 'Demasiadas novedades.' })

/** Adds what a client has done to the trainers' feed: the task `event`, or without one a `kind` and a `text`. */
export const insertRecentTask: Operations['insertRecentTask'] = async (
  { db, limits }, { _id }, event, kind, text = '',
) => {
  const client = await db.clients.get(_id)
  const done = event ? { type: event.type, text: event.title } : kind && { type: kind, text }
  if (!client || !done || !limits.admits(newsOfClient(_id))) return
  const { professionalId } = client.subscriptionData
  await db.recentTasks.insert({ clientId: _id, professionalId, ...done, date: now() })
}
