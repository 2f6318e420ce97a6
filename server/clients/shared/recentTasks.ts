import { now } from '@/collections/types'
import type { Operations } from '@/server/platform/services'

/** Tells the client's trainers what he has done: the task, or without one its kind and a text. */
export const insertRecentTask: Operations['insertRecentTask'] = async ({ db }, { _id }, event, kind, text = '') => {
  const client = await db.clients.get(_id)
  const done = event ? { type: event.type, text: event.title } : kind && { type: kind, text }
  if (!client || !done) return
  const { professionalId } = client.subscriptionData
  await db.recentTasks.insert({ clientId: _id, professionalId, ...done, date: now() })
}
