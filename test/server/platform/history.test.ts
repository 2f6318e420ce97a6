import { randomBytes } from 'node:crypto'
import pg from 'pg'
import { afterAll, expect, it, vi } from 'vitest'
import type { Client } from '@/collections/clients'
import { batchesOf } from '@/server/platform/database/batches'
import { pick } from '@/server/platform/database/documents/fields'
import { snapshotOf } from '@/server/platform/live/snapshot'
import { transaction } from '@/server/platform/transaction'
import { update } from '@/server/platform/updates'
import { updates } from '@/server/updates'
import { memberPassword, testPage, testServer } from '../support'
import { longAgo, testTeam } from '../team'

/** Tests long records of clients, whose measurements, plans and forms are in a column of their own, the history. */

const isShared = !!process.env.TEST_DATABASE_URL
const { server, db, owner, newClient } = await testTeam()
const { database } = server.services
/** A second server on the same database, or the same server if that is embedded. */
const elsewhere = isShared ? await testServer() : server
const page = testPage(elsewhere)
await page.signIn(owner.email, memberPassword)
afterAll(async () => {
  page.close()
  if (isShared) await elsewhere.close()
})

const words = (length: number) => randomBytes(length).toString('base64')
const check = (id: string) => ({ id, date: longAgo, weight: words(300) })
const grown = () => ({
  evolution: { height: '170', metrics: [], checks: Array.from({ length: 50 }, (_, index) => check(`${index}`)) },
  nutrition: { plan: [{ description: words(20_000) }] },
})
const partsOf = async (id: string) =>
  (await database.query<{ own: number; key: string | null }>(
    'SELECT length(doc::text) AS own, history_key AS key FROM clients WHERE id = $1', [id],
  ))[0]!

/** Reads a record like the nightly job that deletes files which no record names. */
async function atNight(id: string): Promise<unknown> {
  for await (const batch of batchesOf<string>(server.services, 'clients', 'doc::text')) {
    const found = batch.find((one) => one.id === id)
    if (found) return JSON.parse(found.found)
  }
}

const added = check('new') as never
const changes: [string, (client: Client) => void][] = [
  ['a mark', (client) => void (client.notifications = { chat: true })],
  ['one more check', ({ evolution }) => void evolution.checks!.push(added)],
  ['a field beside the checks', ({ evolution }) => void (evolution.height = '171')],
  ['no plans any more', (client) => void delete client.nutrition],
  ['plans again', (client) => void (client.nutrition = { plan: [{ description: 'Desayuno' }] as never })],
  ['a first form', ({ personalData }) => void (personalData.forms = [{ name: 'Revisión' }] as never)],
  ['another evolution', (client) => void (client.evolution = { height: '172', metrics: [] } as never)],
]

it.each(['update', 'updateEach'] as const)('Every read of a long record finds what %s has changed', async (by) => {
  const { id } = await newClient('Eva', [], grown())
  await page.subscribe('clientProfileByID', id)
  const expected = (await db.clients.get(id))!
  for (const [name, change] of changes) {
    // Both kinds of change in turns, since each has to cope with what the other has stored.
    await db.clients.update(id, (client) => void (client.tags = [name]))
    expected.tags = [name]
    await (by === 'update' ? db.clients.update(id, change) : db.clients.updateEach([id, owner.id], change))
    change(expected)
    const whole = JSON.parse(JSON.stringify(expected)) as Client
    expect(await db.clients.get(id), name).toEqual(whole)
    expect(await db.clients.find({ userId: expected.userId }), name).toEqual([whole])
    expect(await db.clients.get(id, ['personalData', 'tags']), name).toEqual(pick(whole, ['personalData', 'tags']))
    expect(await atNight(id), name).toEqual(whole)
    const { consents: _, ...shown } = whole
    const onPage = () => page.cache.collection('clients').findOne(({ _id }) => _id === id)
    await expect.poll(onPage, { message: name }).toEqual(shown)
  }
})

it('Long records are compressed in a way that is quick to read', async () => {
  const { id } = await newClient('Eva', [], grown())
  const [row] = await database.query('SELECT pg_column_compression(doc) AS packing FROM clients WHERE id = $1', [id])
  expect(row).toEqual({ packing: 'lz4' })
})

it('The memory that a record needs for a page includes its history', async () => {
  const { id } = await newClient('Eva', [], grown())
  await db.clients.update(id, (client) => void (client.tags = []))
  let held = 0
  const reader = { isOver: () => false, hold: (bytes: number) => void (held += bytes) }
  const [row] = await snapshotOf({ collection: 'clients', selector: { _id: id } }, database, reader)
  expect(held).toBeGreaterThan(row!.text.length)
})

it('A chat message rewrites neither measurements nor plans', async () => {
  const { id, call } = await newClient('Eva', [], grown())
  const talk = async () => {
    await owner.call('addMessage', 'Hola', id, 'clients')
    await call('readMessage', owner.id, id)
  }
  await talk()
  const before = await partsOf(id)
  expect(before.own).toBeLessThan(3000)
  await talk()
  expect(await partsOf(id)).toEqual(before)
})

it('A message to many reads no histories, and a change of many records keeps their histories separate', async () => {
  const ids = await Promise.all(['Eva', 'Noa'].map(async (name) => (await newClient(name, [], grown())).id))
  const each = (change: (client: Client) => void) => db.clients.updateEach(ids, change)
  for (const id of ids) await db.clients.update(id, (client) => void (client.tags = []))
  const before = await Promise.all(ids.map(partsOf))
  const asked = vi.spyOn(database, 'query')
  await owner.call('addMessageToMultipleClients', 'Hola', 'clients', ids.map((_id) => ({ _id })))
  const given = await Promise.all(asked.mock.results.map(({ value }) => value as Promise<{ history?: string }[]>))
  expect(given.flat().filter(({ history }) => history)).toEqual([])
  expect((await Promise.all(ids.map(partsOf))).map(({ key }) => key)).toEqual(before.map(({ key }) => key))
  await each(({ evolution }) => void evolution.checks!.push(added))
  for (const [place, id] of ids.entries()) {
    const { own, key } = await partsOf(id)
    expect([own < 3000, !!key, key === before[place]!.key]).toEqual([true, true, false])
  }
})

it('After a downgrade, the previous version always finds long records in one piece', async () => {
  const { id } = await newClient('Eva', [], grown())
  for (const tag of ['first', 'second']) {
    await db.clients.update(id, (client) => void (client.tags = [tag]))
    await update(server.services, [])
    expect((await partsOf(id)).key).not.toBeNull()
    // As the previous version does at its start.
    await database.query('DELETE FROM updates WHERE name <> ALL($1)', [[]])
    const [row] = await database.query<{ doc: Client }>('SELECT doc FROM clients WHERE id = $1', [id])
    expect(row!.doc.evolution.checks).toHaveLength(50)
    expect(row!.doc).toEqual(await db.clients.get(id))
  }
})

it('An update keeps the metrics that the previous version had stored in the history', async () => {
  const { id } = await newClient('Eva', [], grown())
  await db.clients.update(id, (client) => void (client.evolution.metrics = [{ id: 'w', name: 'Peso', unit: 'kg' }]))
  const expected = JSON.parse(JSON.stringify(await db.clients.get(id))) as Client
  const moved = `jsonb_set(history, '{evolution,metrics}', doc #> '{evolution,metrics}')`
  const part = `UPDATE clients SET doc = doc #- '{evolution,metrics}', history = ${moved}, history_key = 'former'`
  await database.query(`${part} WHERE id = $1 AND history IS NOT NULL`, [id])
  await transaction(server.services, updates.find(({ name }) => name.startsWith('metrics lie'))!.run)
  const rows = await database.query<{ doc: Client }>('SELECT doc FROM clients WHERE id = $1', [id])
  expect(rows).toEqual([{ doc: expected }])
})

it('The history of a deleted client is removed from the memory of all processes', async () => {
  const { id } = await newClient('Eva', [], grown())
  await db.clients.update(id, (client) => void (client.tags = []))
  const memories = [server, elsewhere].map(({ services }) => services.changes.histories)
  for (const { services } of [server, elsewhere]) await services.db.clients.get(id)
  expect(memories.every((histories) => histories.get(id))).toBe(true)
  await db.clients.remove(id)
  await expect.poll(() => memories.some((histories) => histories.get(id))).toBe(false)
})

it.runIf(isShared)('Records are stored in one piece while a process of the previous version is running', async () => {
  const { id } = await newClient('Eva', [], grown())
  const mark = () => db.clients.update(id, (client) => void (client.tags = [words(9)]))
  await mark()
  expect((await partsOf(id)).key).not.toBeNull()
  const former = new pg.Client({ connectionString: process.env.TEST_DATABASE_URL, application_name: 'korvana-1' })
  await former.connect()
  const { histories } = server.services.changes
  await expect.poll(() => histories.mayBegin).toBe(false)
  await expect.poll(async () => (await partsOf(id)).key).toBeNull()
  await mark()
  expect((await partsOf(id)).key).toBeNull()
  await former.end()
  await expect.poll(() => histories.mayBegin).toBe(true)
  await mark()
  expect((await partsOf(id)).key).not.toBeNull()
})
