import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { z } from 'zod'
import {
  before,
  containing,
  from,
  matcher,
  missing,
  not,
  oneOf,
  present,
  type Selector,
} from '@/both/platform/selector'
import type { Client } from '@/collections/clients'
import { type Method, method, type Publication, publication } from '@/server/platform/declare'
import { LiveQuery, query } from '@/server/platform/live/liveQuery'
import type { Server } from '@/server/server'
import { startTestServer, type TestPage, testPage, unique } from '../support'

const answers: ((text: string) => void)[] = []
/** Publications and methods of this file only, on the real server. */
const team = z.string()
const publications: Record<string, Publication> = {
  names: publication('anyone', [team], (_, id) => [
    query('clients', { 'subscriptionData.professionalId': id }, ['personalData.name', 'tags']),
  ]),
  mails: publication('anyone', [team], (_, id) => [
    query('clients', { 'subscriptionData.professionalId': id }, ['personalData.email']),
  ]),
  figures: publication('anyone', [team], (_, id) => [
    query('clients', { 'subscriptionData.professionalId': id }, ['evolution.height', 'consents.terms']),
  ]),
  newest: publication('anyone', [team, z.number()], (_, id, limit) => [
    query('clients', { 'subscriptionData.professionalId': id }, ['createdAt'], { order: '-createdAt', limit }),
  ]),
  followed: publication('anyone', [z.string()], async ({ follow }, id) => {
    const leaders = await follow(query('clients', { _id: id }, ['tags']))
    const followers = { _id: oneOf(leaders.flatMap(({ tags = [] }) => tags)) }
    const present = await follow(query('clients', followers, ['createdAt']))
    return [query('clients', { _id: oneOf(present.map(({ _id }) => _id)) }, ['personalData.name'])]
  }),
}
const methods: Record<string, Method> = {
  nothing: method('anyone', [], () => {}),
  tag: method('anyone', [z.string(), z.string()], async ({ db }, id, tag) => {
    await db.clients.update(id, (client) => (client.tags = [...(client.tags ?? []), tag]))
  }),
  slowTag: method('anyone', [z.string(), z.string()], async ({ db }, id, tag) => {
    await pause(50)
    await db.clients.update(id, (client) => (client.tags = [...(client.tags ?? []), tag]))
  }),
  slow: method('anyone', [], () => new Promise<string>((answer) => answers.push(answer)), { unordered: true }),
}

let server: Server
let page: TestPage

beforeAll(async () => {
  server = await startTestServer({ declarations: { methods, publications } })
  page = testPage(server)
})
afterAll(async () => {
  page.close()
  await server.close()
})

const client = (professionalId: string, more: Partial<Client> = {}): Omit<Client, '_id'> => ({
  userId: unique('user'),
  createdAt: '2026-01-01T00:00:00.000Z',
  personalData: { name: 'ANA', surname: 'GIL', email: 'ana@example.com' } as Client['personalData'],
  subscriptionData: { professionalId, compliance: { day: 100, week: 100, month: 100 } } as Client['subscriptionData'],
  evolution: { metrics: [], checks: [], photos: [] } as unknown as Client['evolution'],
  ...more,
})
const open = (name: string, ...args: unknown[]) =>
  new Promise<() => void>((resolve) => {
    const close = page.connection.open(name, args, () => resolve(close))
  })
const clients = () => page.cache.collection('clients')

describe('Selectors', () => {
  const selectors: Record<string, Selector<Client>> = {
    'an equal value': { imgId: 'a' },
    'a flag': { 'subscriptionData.archived': true },
    'a missing field': { 'subscriptionData.archived': missing },
    'a present field': { imgId: present },
    'another value or none': { imgId: not('a') },
    'one of several': { imgId: oneOf(['a', 'c']) },
    'one of none': { imgId: oneOf([]) },
    'a list with a value': { tags: containing('x') },
    'a list with a record': { 'subscriptionData.privateAddonsOffered': containing({ addon: 'p' }) },
    'a span of time': { createdAt: from('2026-02-01T00:00:00.000Z'), updatedAt: before('2026-03-01T00:00:00.000Z') },
    'alternatives': { anyOf: [{ imgId: 'a' }, { tags: containing('y') }] },
    'a value with quotes': { imgId: `'"\\ {} $1 --` },
  }

  it('find the same documents in the database as in memory', async () => {
    const professionalId = unique('team')
    const many: Partial<Client>[] = [
      { imgId: 'a', tags: ['x'], createdAt: '2026-02-01T00:00:00.000Z', updatedAt: '2026-02-02T00:00:00.000Z' },
      { imgId: 'c', tags: [] },
      { tags: ['y', 'x'], createdAt: '2026-05-01T00:00:00.000Z', updatedAt: '2026-05-02T00:00:00.000Z' },
      { imgId: `'"\\ {} $1 --` },
    ]
    const { clients } = server.services.db
    const stored = await Promise.all(many.map((more) => clients.insert(client(professionalId, more))))
    await clients.update(stored[0]!._id, ({ subscriptionData }) => (subscriptionData.archived = true))
    await clients.update(stored[1]!._id, ({ subscriptionData }) => {
      subscriptionData.privateAddonsOffered = [{ addon: 'p', offerDate: '2026-01-01T00:00:00.000Z' }]
    })
    const all = await server.services.db.clients.find({ 'subscriptionData.professionalId': professionalId })
    expect(all).toHaveLength(4)
    for (const [name, selector] of Object.entries(selectors)) {
      const found = await clients.find({ 'subscriptionData.professionalId': professionalId, ...selector })
      const expected = all.filter(matcher(selector))
      expect(found.map(({ _id }) => _id), name).toEqual(expected.map(({ _id }) => _id))
      if (name !== 'one of none') expect(expected.length, name).toBeGreaterThan(0)
    }
  })
})

describe('Publications', () => {
  it('send the fields of all of them, and remove those of one that is closed', async () => {
    const professionalId = unique('team')
    const { _id } = await server.services.db.clients.insert(client(professionalId))
    await open('names', professionalId)
    const closeMails = await open('mails', professionalId)
    expect(clients().get(_id)).toEqual({ _id, personalData: { name: 'ANA', email: 'ana@example.com' } })
    closeMails()
    expect(clients().get(_id)).toEqual({ _id, personalData: { name: 'ANA' } })
  })

  it('send the changes of a method before its answer', async () => {
    const professionalId = unique('team')
    const { _id } = await server.services.db.clients.insert(client(professionalId))
    await open('names', professionalId)
    await page.connection.call('tag', [_id, 'x'])
    expect(clients().get(_id)?.tags).toEqual(['x'])
    await server.services.db.clients.remove(_id)
    await page.connection.call('nothing', [])
    expect(clients().get(_id)).toBeUndefined()
  })

  it.each([1, 2, 3])('send the newest %i, whichever documents are added, removed or changed', async (limit) => {
    const professionalId = unique('team')
    const { db } = server.services
    const ofTeam = { 'subscriptionData.professionalId': professionalId }
    const add = (createdAt: string) => db.clients.insert(client(professionalId, { createdAt }))
    const move = (id: string, createdAt: string) => db.clients.update(id, (moved) => (moved.createdAt = createdAt))
    const [first, , third, fourth] = await Promise.all(['2026-01', '2026-02', '2026-03', '2026-04'].map(add))
    await open('newest', professionalId, limit)

    const steps = [
      () => {},
      () => db.clients.remove(fourth!._id),
      () => move(third!._id, '2025-01'),
      () => move(third!._id, '2027-01'),
      () => add('2028-01'),
      () => move(first!._id, '2029-01'),
      () => move(first!._id, '2024-01'),
    ]
    for (const [step, act] of steps.entries()) {
      await act()
      await page.connection.call('nothing', [])
      const newest = await db.clients.sorted(ofTeam, '-createdAt', limit)
      const shown = (await db.clients.find(ofTeam)).filter(({ _id }) => clients().get(_id))
      const dates = (documents: Client[]) => documents.map(({ createdAt }) => createdAt).sort()
      expect(dates(shown), `step ${step}`).toEqual(dates(newest))
    }
  })

  it('send a document in the same form, whether it was read or has just changed', async () => {
    const professionalId = unique('team')
    const { _id } = await server.services.db.clients.insert(client(professionalId))
    await open('figures', professionalId)
    expect(clients().get(_id)).toEqual({ _id, evolution: {}, consents: {} })
    await server.services.db.clients.update(_id, ({ evolution }) => (evolution.height = '170'))
    await page.connection.call('nothing', [])
    expect(clients().get(_id)).toEqual({ _id, evolution: { height: '170' }, consents: {} })
  })

  /** Fields that take some milliseconds to read. */
  const long = () => ({ consents: { text: 'long '.repeat(200_000) } }) as unknown as Partial<Client>
  /** Shortens the time for each part of a list, so that one long document fills it. */
  const inShortParts = (sql: string) => sql.replaceAll('20 ms', '1 ms')

  it.each([['at once', () => ({})], ['in parts', long]])('miss no change while a list is read %s', async (_, more) => {
    const { db, database } = server.services
    const professionalId = unique('team')
    const add = () => db.clients.insert(client(professionalId, more()))
    const [changed, moved, removed] = await Promise.all([add(), add(), add()])
    const read = database.query
    vi.spyOn(database, 'query').mockImplementationOnce(async (sql, values) => {
      const documents = await read(inShortParts(sql), values)
      await db.clients.update(changed._id, (stored) => (stored.tags = ['new']))
      await db.clients.update(moved._id, ({ subscriptionData }) => (subscriptionData.professionalId = unique('team')))
      await db.clients.remove(removed._id)
      return documents as never
    })
    await open('names', professionalId)
    await page.connection.call('nothing', [])
    vi.restoreAllMocks()
    const shown = [changed, moved, removed].map(({ _id }) => clients().get(_id))
    expect(shown).toEqual([{ _id: changed._id, personalData: { name: 'ANA' }, tags: ['new'] }, undefined, undefined])
  })

  it.skipIf(process.env.TEST_DATABASE_URL).each([
    ['a long list is read', {}, 20],
    ['long documents are looked through for what no index knows', { 'personalData.name': 'EVA' }, 0],
  ])('let others be served while %s', async (_, more, count) => {
    const { db, database, changes } = server.services
    const professionalId = unique('team')
    for (let count = 0; count < 20; count++) await db.clients.insert(client(professionalId, long()))
    const read = database.query
    vi.spyOn(database, 'query').mockImplementation((sql, values) => read(inShortParts(sql), values))
    const selector = { 'subscriptionData.professionalId': professionalId, ...more }
    const live = new LiveQuery(query('clients', selector, ['tags']), database, changes, {
      send() {}, drop() {}, settling() {},
    })
    const state = { isOver: false, turns: 0 }
    const reading = live.open().finally(() => (state.isOver = true))
    for (; !state.isOver; state.turns++) {
      await db.leads.insert({ email: '', name: '', surname: '', professionalId: '', createdAt: '' })
    }
    expect([(await reading).length, state.turns > 10]).toEqual([count, true])
    live.close()
    vi.restoreAllMocks()
  })

  it('send the first matches of a library, which is searched in parts of limited time', async () => {
    const { db, database, changes } = server.services
    const team = unique('team')
    const ids: string[] = []
    for (const number of [7, 3, 0, 5, 1, 6, 2, 4]) {
      const tags = number % 3 ? [] : ['fits']
      ids[number] = (await db.exercises.insert({ team, name: `Remo ${number}`, tags } as never))._id
    }
    const read = database.query
    const found: unknown[] = []
    vi.spyOn(database, 'query').mockImplementationOnce(async (sql, values) => {
      const rows = await read(sql.replaceAll('20 ms', '-1 ms'), values)
      found.push(...rows.map(({ id }) => id))
      return rows as never
    })
    const fitting = { team, tags: containing('fits') }
    const live = new LiveQuery(query('exercises', fitting, ['name'], { order: 'name', limit: 2 }), database, changes, {
      send() {}, drop() {}, settling() {},
    })
    const names = (await live.open()).map((text) => (JSON.parse(text) as { name: string }).name)
    live.close()
    vi.restoreAllMocks()
    expect([found, names]).toEqual([ids.slice(0, 2), ['Remo 0', 'Remo 3']])
  })

  it('delay no call while all lists are waiting to be read again', async () => {
    const { db, database, changes } = server.services
    const { _id } = await db.clients.insert(client(unique('team')))
    const listener = { send() {}, drop() {}, settling() {} }
    const list = query('clients', { _id })
    const earlier = Array.from({ length: 50 }, () => new LiveQuery(list, database, changes, listener))
    await Promise.all(earlier.map((live) => live.open()))
    const last = testPage(server)
    await new Promise<void>((ready) => void last.connection.open('names', [unique('team')], ready))

    const read = database.query
    let goOn = () => {}
    const isFree = new Promise<void>((resolve) => (goOn = resolve))
    vi.spyOn(database, 'query').mockImplementation((sql, values) => isFree.then(() => read(sql, values)))
    changes.reload()
    let isAnswered = false
    void last.connection.call('nothing', []).then(() => (isAnswered = true))
    await expect.poll(() => isAnswered).toBe(true).finally(goOn)
    vi.restoreAllMocks()
    for (const live of earlier) live.close()
    last.close()
  })

  it('leave nothing behind when they are closed while they are being opened', async () => {
    const { _id } = await server.services.db.clients.insert(client(unique('team')))
    const { size } = server.services.changes.watchers('clients')
    for (let i = 0; i < 50; i++) {
      const close = page.connection.open('followed', [_id], () => {})
      if (i % 2) await new Promise(setImmediate)
      close()
    }
    await page.connection.call('nothing', [])
    // At most as many, since a subscription of an earlier test may have been closed meanwhile.
    await expect.poll(() => server.services.changes.watchers('clients').size).toBeLessThanOrEqual(size)
  })

  it('are calculated again when a document changes on which they depend', async () => {
    const { db } = server.services
    const follower = await db.clients.insert(client(unique('team')))
    const leader = await db.clients.insert(client(unique('team')))
    await open('followed', leader._id)
    expect(clients().get(follower._id)).toBeUndefined()
    await db.clients.update(leader._id, (changed) => (changed.tags = [follower._id]))
    await expect.poll(() => clients().get(follower._id)?.personalData.name).toBe('ANA')
  })
})

describe('Calls', () => {
  it('lose no change when many add to the same list at the same moment', async () => {
    const { _id } = await server.services.db.clients.insert(client(unique('team')))
    const others = [testPage(server), testPage(server), testPage(server)]
    await Promise.all(
      others.flatMap(({ connection }, index) =>
        Array.from({ length: 20 }, (_, number) => connection.call('tag', [_id, `${index}.${number}`]))),
    )
    others.forEach(({ close }) => close())
    expect(new Set((await server.services.db.clients.get(_id))?.tags).size).toBe(60)
  })

  it('run in the order in which they were sent', async () => {
    const { _id } = await server.services.db.clients.insert(client(unique('team')))
    await Promise.all([page.connection.call('slowTag', [_id, 'first']), page.connection.call('tag', [_id, 'second'])])
    expect((await server.services.db.clients.get(_id))?.tags).toEqual(['first', 'second'])
  })

  it('are answered before the server closes, whatever their order and size', async () => {
    const ending = await startTestServer({ declarations: { methods, publications } })
    const caller = testPage(ending)
    await caller.connection.call('nothing', [])
    const calls = [caller.connection.call('slow', []), caller.connection.call('slow', [])]
    await expect.poll(() => answers.length).toBe(2)
    const ended = ending.close()
    for (const answer of answers) answer('x'.repeat(1_000_000))
    await ended
    caller.close()
    expect((await Promise.all(calls)).map((answer) => (answer as string).length)).toEqual([1_000_000, 1_000_000])
  })

  it('survive a lost connection: later ones are sent, unanswered ones fail, subscriptions are renewed', async () => {
    const professionalId = unique('team')
    const { _id } = await server.services.db.clients.insert(client(professionalId))
    await open('names', professionalId)
    const sockets = page.sockets()
    const unanswered = page.connection.call('slowTag', [_id, 'once'])
    await pause(10)
    sockets.at(-1)!.terminate()
    await expect(unanswered).rejects.toMatchObject({ reason: expect.stringContaining('conexión') as string })
    expect(clients().get(_id)?.personalData.name).toBe('ANA')
    await page.connection.call('tag', [_id, 'later'])
    expect((await server.services.db.clients.get(_id))?.tags).toEqual(['once', 'later'])
    expect(clients().get(_id)?.tags).toEqual(['once', 'later'])
  })
})
