import { now } from '@/collections/types'
import { limit } from '@/server/platform/limits/limits'
import type { Operations } from '@/server/platform/services'

/** More would leave no room for what the others have done. */
const newsOfClient = limit('news of a client', { most: 25, per: 'day', reason: 'Demasiadas novedades.' })

/** Tells the client's trainers what he has done: the task, or without one its kind and a text. */
export const insertRecentTask: Operations['insertRecentTask'] = async (
  { db, limits }, { _id }, event, kind, text = '',
) => {
  const client = await db.clients.get(_id)
  const done = event ? { type: event.type, text: event.title } : kind && { type: kind, text }
  if (!client || !done || !limits.admits(newsOfClient(_id))) return
  const { professionalId } = client.subscriptionData
  await db.recentTasks.insert({ clientId: _id, professionalId, ...done, date: now() })
}
