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

/** A client's record after years: measurements, plans and forms lie apart from what changes daily. */

const isShared = !!process.env.TEST_DATABASE_URL
const { server, db, owner, newClient } = await testTeam()
const { database } = server.services
/** On a database server it has a process of its own. */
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

/** As the job reads it that removes the files which no record names. */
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

it.each(['update', 'updateEach'] as const)('Whoever reads a long record finds what %s has changed', async (by) => {
  const { id } = await newClient('Eva', [], grown())
  await page.subscribe('clientProfileByID', id)
  const expected = (await db.clients.get(id))!
  for (const [name, change] of changes) {
    // In turns, since each finds what the other has left.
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

it('Long records are packed so that they are read quickly', async () => {
  const { id } = await newClient('Eva', [], grown())
  const [row] = await database.query('SELECT pg_column_compression(doc) AS packing FROM clients WHERE id = $1', [id])
  expect(row).toEqual({ packing: 'lz4' })
})

it('What is in memory for the sake of a page is counted with all that lies apart', async () => {
  const { id } = await newClient('Eva', [], grown())
  await db.clients.update(id, (client) => void (client.tags = []))
  let held = 0
  const reader = { isOver: () => false, hold: (bytes: number) => void (held += bytes) }
  const [row] = await snapshotOf({ collection: 'clients', selector: { _id: id } }, database, reader)
  expect(held).toBeGreaterThan(row!.text.length)
})

it('A message writes neither measurements nor plans', async () => {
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

it('A message to many reads no histories, and what they all are given leaves theirs apart', async () => {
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

it('Who goes back to a version before finds long records in one piece, each time', async () => {
  const { id } = await newClient('Eva', [], grown())
  for (const tag of ['first', 'second']) {
    await db.clients.update(id, (client) => void (client.tags = [tag]))
    await update(server.services, [])
    expect((await partsOf(id)).key).not.toBeNull()
    // As that version does at its start.
    await database.query('DELETE FROM updates WHERE name <> ALL($1)', [[]])
    const [row] = await database.query<{ doc: Client }>('SELECT doc FROM clients WHERE id = $1', [id])
    expect(row!.doc.evolution.checks).toHaveLength(50)
    expect(row!.doc).toEqual(await db.clients.get(id))
  }
})

it('An update keeps the metrics that the version before had laid apart', async () => {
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

it('What a deleted client had measured leaves the memory of all processes', async () => {
  const { id } = await newClient('Eva', [], grown())
  await db.clients.update(id, (client) => void (client.tags = []))
  const memories = [server, elsewhere].map(({ services }) => services.changes.histories)
  for (const { services } of [server, elsewhere]) await services.db.clients.get(id)
  expect(memories.every((histories) => histories.get(id))).toBe(true)
  await db.clients.remove(id)
  await expect.poll(() => memories.some((histories) => histories.get(id))).toBe(false)
})

it.runIf(isShared)('A record is and stays in one piece beside a process of the version before', async () => {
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
