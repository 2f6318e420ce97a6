import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { z } from 'zod'
import { chunkLength, compression } from '@/both/platform/chunks'
import type { Client } from '@/collections/clients'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { transaction } from '@/server/platform/transaction'
import { noise } from '../load'
import { slowLine } from '../slowLine'
import { startTestServer, testPage, unique } from '../support'

const methods = { length: method('anyone', [z.string()], (_, text) => text.length) }
const publications = {
  whole: publication('anyone', [z.string()], (_, _id) => [query('clients', { _id })]),
  name: publication('anyone', [z.string()], (_, _id) => [query('clients', { _id }, ['personalData.name', 'tags'])]),
}
const declarations = { methods, publications }

type TestServer = Awaited<ReturnType<typeof startTestServer>>
const server = await startTestServer({ declarations })
afterAll(() => server.close())

const largeClient = ({ services }: TestServer, length: number) => services.db.clients.insert({
  userId: unique('user'),
  personalData: { name: 'Ana', surname: 'Gil' },
  evolution: { notes: noise(length) },
  tags: ['a'],
} as unknown as Client)

async function watch(at: { address: string }, id: string, ...names: string[]) {
  const page = testPage(at)
  onTestFinished(page.close)
  const received: string[] = []
  page.sockets()[0]!.on('message', (data: Buffer) => received.push(data.toString()))
  await Promise.all(names.map((name) => new Promise<void>((ready) => void page.connection.open(name, [id], ready))))
  const settled = () => page.connection.call('length', [''])
  return { ...page, received, settled, shown: () => page.cache.collection('clients').get(id)! }
}

describe('A changed document', () => {
  it('is sent as its changes only, and each subscription gets those of its own fields', async () => {
    const { _id } = await largeClient(server, 100_000)
    const [both, named] = await Promise.all([watch(server, _id, 'whole', 'name'), watch(server, _id, 'name')])
    const { evolution } = both.shown()
    both.received.length = 0
    const changed = await server.services.db.clients.update(_id, (client) => {
      client.personalData.name = 'Eva'
      client.personalData.surname = 'Secreto'
      delete client.tags
    })
    await Promise.all([both.settled(), named.settled()])
    expect(both.shown()).toStrictEqual(changed)
    expect(both.shown().evolution).toBe(evolution)
    expect(both.received.join('').length).toBeLessThan(500)
    expect(named.shown()).toStrictEqual({ _id, personalData: { name: 'Eva' } })
    expect(named.received.join('')).not.toContain('Secreto')
  })

  it('is updated beneath an optimistic update, and shown when that ends', async () => {
    const { _id } = await largeClient(server, 10)
    const page = await watch(server, _id, 'whole')
    const { evolution } = page.shown()
    const { db, end } = page.cache.optimistic(() => '')
    await db.clients.update(_id, (client) => client.tags?.unshift('optimistic'))
    expect(page.shown().evolution).toBe(evolution)
    await server.services.db.clients.update(_id, (client) => client.tags?.push('b'))
    await page.settled()
    end()
    expect(page.shown().tags).toEqual(['a', 'b'])
  })

  it('is sent completely to a page that has missed a version', async () => {
    const { _id } = await largeClient(server, 10)
    const page = await watch(server, _id, 'whole')
    const unheard = `UPDATE clients SET version = version + 1, doc = doc || '{"imgId": "x"}' WHERE id = $1`
    await server.services.database.query(unheard, [_id])
    const changed = await server.services.db.clients.update(_id, (client) => client.tags?.push('b'))
    await page.settled()
    expect(page.shown()).toEqual(changed)
  })
})

describe.runIf(process.env.TEST_DATABASE_URL)('Through another process', () => {
  let other: TestServer
  beforeAll(async () => void (other = await startTestServer({ declarations })))
  afterAll(() => other.close())

  it('only changes are sent, too, whichever process makes them', async () => {
    const { _id } = await largeClient(server, 100_000)
    const page = await watch(other, _id, 'whole')
    for (const [index, { services }] of [server, server, other, server].entries()) {
      // Counts only from the second change on: the first one shows the other process what to compare with.
      if (index === 1) page.received.length = 0
      const changed = await services.db.clients.update(_id, (client) => client.tags?.push(`${index}`))
      await expect.poll(() => page.shown().tags).toEqual(changed?.tags)
    }
    expect(page.received.join('').length).toBeLessThan(500)
    await server.services.db.clients.remove(_id)
    await expect.poll(page.shown).toBeUndefined()
  })

  it('many changes are read with few queries', async () => {
    const clients = await Promise.all(Array.from({ length: 100 }, () => largeClient(server, 10)))
    const page = await watch(other, '')
    for (const { _id } of clients) await new Promise<void>((ready) => page.connection.open('name', [_id], ready))
    const reads = vi.spyOn(other.services.database, 'query')
    await transaction(server.services, async ({ db }) => {
      for (const { _id } of clients) await db.clients.update(_id, (client) => (client.tags = ['new']))
    })
    await expect.poll(() => page.cache.collection('clients').find(({ tags }) => tags?.[0] === 'new')).toHaveLength(100)
    expect(reads.mock.calls.length).toBeLessThan(20)
    reads.mockRestore()
  })
})

it('Long messages to a page are compressed and keep their order, and the page sends none compressed', async () => {
  const { _id } = await largeClient(server, 10)
  const notes = noise(1000).repeat(300)
  await server.services.db.clients.update(_id, (client) => void Object.assign(client, { evolution: { notes } }))
  const page = testPage(server, {}, compression)
  onTestFinished(page.close)
  let bytes = 0
  page.sockets()[0]!.on('message', (data: Buffer | ArrayBuffer) => (bytes += Buffer.from(data as Buffer).length))
  const events: string[] = []
  page.connection.open('whole', [_id], () => events.push('ready'))
  await page.connection.call('length', [''])
  events.push('answer')
  expect(page.cache.collection('clients').get(_id)?.evolution).toEqual({ notes })
  expect([events, page.sockets()[0]!.extensions]).toEqual([['ready', 'answer'], ''])
  expect(bytes).toBeLessThan(notes.length / 10)
})

describe('A slow connection', () => {
  let impatient: TestServer
  beforeAll(async () => void (impatient = await startTestServer({ declarations, heartbeat: 1500 })))
  afterAll(() => impatient.close())

  async function slow() {
    const line = await slowLine(impatient, 200_000)
    onTestFinished(line.close)
    return line
  }

  it('gets a large result in chunks, and is not closed while they arrive', async () => {
    const client = await largeClient(impatient, 700_000)
    const page = await watch(await slow(), client._id, 'whole')
    expect(page.shown()).toEqual(client)
    expect(page.sockets()).toHaveLength(1)
    expect(Math.max(...page.received.map(({ length }) => length))).toBeLessThanOrEqual(chunkLength + 1)
  })

  it('can send a large call, during which the page gets heartbeats', async () => {
    const line = await slowLine(impatient, 15_000)
    onTestFinished(line.close)
    const page = await watch(line, '')
    expect(await page.connection.call('length', [noise(50_000)])).toBe(50_000)
    expect(page.sockets()).toHaveLength(1)
    expect(page.received).toContain('[]')
  })

  it('is closed by the server once it is dead', async () => {
    const line = await slow()
    await watch(line, 'nobody', 'whole')
    const watchers = impatient.services.changes.watchers('clients')
    await expect.poll(() => watchers.size).toBe(1)
    line.die()
    await expect.poll(() => watchers.size).toBe(0)
  })
})
