import type { Body, ServerOperations } from '@/both/body'
import type { Trainee, Trainer } from '@/both/caller'
import { now } from '@/collections/types'
import type { Services } from '../services'
import { recalculateComplianceClient } from './compliance'

/** What methods leave to the server. No page can call these. */
export const operations = {
  async NtfGeneric({ db, push }, accountId, _sender, heading, text, route) {
    const account = await db.accounts.get(accountId)
    const players = new Set(account?.logins.flatMap(({ player }) => player ?? []))
    if (players.size) push.send([...players], { heading, text, route })
  },

  recalculateComplianceClient,

  async insertRecentTask({ db }, { _id }, event, kind?, text = '') {
    const client = await db.clients.get(_id)
    const done = event ? { type: event.type, text: event.title } : kind && { type: kind, text }
    if (!client || !done) return
    const { professionalId } = client.subscriptionData
    await db.recentTasks.insert({ clientId: _id, professionalId, ...done, date: now() })
  },
} satisfies {
  [K in keyof ServerOperations]: (services: Services, ...args: Parameters<ServerOperations[K]>) => Promise<void>
}

/** Runs the body of a shared method, then what it has left to the server, whose failure undoes nothing. */
export async function runBody<C extends Trainer | Trainee, Args extends unknown[], Result>(
  context: Services & Pick<Body<C>, 'caller' | 'newId'>,
  body: (body: Body<C>, ...args: Args) => Promise<Result>,
  ...args: Args
): Promise<Result> {
  const { db, caller, newId } = context
  const begun: Promise<void>[] = []
  const begin = (operation: Promise<void>) => {
    begun.push(operation.catch((error: unknown) => console.error('Después de guardar:', error)))
  }
  const server: ServerOperations = {
    NtfGeneric: (...given) => begin(operations.NtfGeneric(context, ...given)),
    recalculateComplianceClient: (...given) => begin(operations.recalculateComplianceClient(context, ...given)),
    insertRecentTask: (...given) => begin(operations.insertRecentTask(context, ...given)),
  }
  const result = await body({ db, caller, newId, server }, ...args)
  await Promise.all(begun)
  return result
}
