import { expect, it } from 'vitest'
import { pairOf } from '@/both/chat/records'
import { jobs } from '@/server/declarations'
import { recalculateComplianceClient } from '@/server/planning/shared/compliance'
import { isInTime } from '@/server/platform/database/documents/sql'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import { newId } from '@/server/platform/database/store'
import { snapshotOf } from '@/server/platform/live/snapshot'
import { blocksReadFor, noise } from '../load'
import { type Member, testTeam } from '../team'

/** Tests that work for one person does not take longer the more data he has. */
const { server: { services }, owner, newClient, newCollaborator, givePhone } =
  await testTeam({ owner: { preferences: { notify: { calEvent: true } } } })
const { database } = services

/** 07:30 where the clients live. */
const morning = new Date(new Date().toISOString().replace(/T.*/, 'T06:30:00.000Z'))
const justBefore = new Date(morning.getTime() - 60_000)
const today = new Date(morning.getTime() - 7.5 * 3_600_000).toISOString()

/** Stores `count` copies of the document. */
async function insertCopies(collection: ServerCollection, document: object, count: number): Promise<void> {
  await database.query(
    `INSERT INTO "${collection}" (id, version, doc)
      SELECT id, 1, $1::text::jsonb || jsonb_build_object('_id', id)
      FROM (SELECT $2 || number AS id FROM generate_series(1, $3::int) AS number) AS given`,
    [JSON.stringify(document), newId(), count],
  )
  // Updates the statistics, as a database server does by itself within a minute.
  if (database.shared) await database.query(`ANALYZE "${collection}"`)
}
const task = { type: 'cardio', title: 'Correr', date: today, completed: false, removed: false, createdAt: today }

it.each<[string, ServerCollection, number, (clientId: string, client: Member) => Promise<unknown>]>([
  ['tasks the morning\'s notice takes', 'calEvents', 6000, () => jobs.dayNotice.run(services, morning, justBefore)],
  ['tasks his figures take', 'calEvents', 6000, (id) => recalculateComplianceClient(services, id)],
  ['tasks the news of another day take', 'calEvents', 6000, (id, { call }) =>
    call('registerActivityTaskForClient', id, { title: 'Correr', date: '2026-01-01T00:00:00.000Z' })],
  ['messages the chat takes', 'messages', 1000, async (id) =>
    (await owner.subscribe('allMessagesOfId', id, 50))()],
])('With eight times as many %s no longer', async (_, collection, count, act) => {
  const client = await newClient('Eva')
  await givePhone(client, 'phone')
  const [from, to] = [{ _id: client.id }, { _id: owner.id }]
  const message = { from, to, pair: pairOf(from._id, to._id), seen: false, createdAt: today, content: noise(4000) }
  const document = collection === 'messages' ? message : { ...task, clientId: client.id }
  // If half of a table is one person's, a database server scans all of it, with what earlier tests have stored.
  await database.run(`TRUNCATE "${collection}"`)
  await insertCopies(collection, document, count)
  const work = () => blocksReadFor(database, () => act(client.id, client))
  const before = await work()
  await insertCopies(collection, document, 7 * count)
  expect(await work() / before).toBeLessThan(2)
})

it.each<[string, ServerCollection, string, () => Promise<[id: string, remove: () => Promise<unknown>]>]>([
  ['client is deleted who has thousands of tasks', 'calEvents', 'clientId', async () => {
    const { id } = await newClient('Ida', [], { subscriptionData: { archived: true } })
    return [id, () => owner.call('deleteClient', id)]
  }],
  ['collaborator is removed who has thousands of notes', 'calEventsProf', 'owner', async () => {
    const { id } = await newCollaborator('Ida')
    return [id, () => owner.call('deleteCollaborator', id)]
  }],
])('Others are served while a %s, and all of them are deleted', async (_, collection, field, enter) => {
  const [id, remove] = await enter()
  await insertCopies(collection, { ...task, [field]: id, visibilityPublic: false }, 3000)
  const left = () => services.db[collection].count({ [field]: id })
  const state = { isOver: false }
  const deleting = remove().finally(() => (state.isOver = true))
  const seen = new Set<number>()
  while (!state.isOver) seen.add(await left())
  await deleting
  expect([seen.size > 2, await left(), await services.db.deliveries.count({})]).toEqual([true, 0, 0])
})

it('The server reads only as many documents of an endless list as a page can follow', async () => {
  const clientId = newId()
  await insertCopies('calEvents', { clientId }, 51_000)
  const found: number[] = []
  const query: typeof database.query = async (...asked) => {
    const rows = await database.query(...asked)
    found.push(rows.length)
    return rows as never
  }
  const once = { isOver: () => true, hold: () => {}, turn: async () => {} }
  await snapshotOf({ collection: 'calEvents', selector: { clientId } }, { ...database, query }, once)
  expect(found).toEqual([50_000])
})

it('The newest items of a library are found in parts, and the database decompresses nothing to sort them', async () => {
  const team = newId()
  const days = Array.from({ length: 28 }, (_, day) => `2026-01-${String(day + 1).padStart(2, '0')}T00:00:00.000Z`)
  for (const createdAt of days) {
    await insertCopies('videoSessions', { team, name: 'Clase', createdAt, removed: false }, 1)
  }
  const asked: string[] = []
  const query: typeof database.query = (sql, values) => {
    asked.push(sql)
    return database.query(sql.replaceAll(isInTime, 'random() < 0.3'), values)
  }
  const list = { collection: 'videoSessions', selector: { team }, order: '-createdAt', limit: 5 } as const
  const rows = await snapshotOf(list, { ...database, query }, { isOver: () => false, hold: () => {} })
  expect(rows.map(({ value }) => value).sort()).toEqual(days.slice(-5))
  expect(asked.filter((sql) => sql.includes('ORDER BY'))).toEqual([])
})
