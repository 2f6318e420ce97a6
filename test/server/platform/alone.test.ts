import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, describe, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import type { CallError } from '@/client/platform/connection/serverConnection'
import { methods, publications } from '@/server/declarations'
import { ConnectedPages } from '@/server/platform/connection/connectedPages'
import { newId } from '@/server/platform/database/store'
import { method, publication } from '@/server/platform/declare'
import { loadHangs } from '@/server/platform/limits/watchdog'
import { Requester, resume, resumeAfter } from '@/server/platform/limits/work'
import { query } from '@/server/platform/live/liveQuery'
import { outboxWork } from '@/server/platform/outbox'
import type { Routes } from '@/server/platform/routes'
import { memberPassword, startTestServer, testMember, testPage } from '../support'

/** Tests that nobody can use up the time, memory or connections that others need. */

/** Bytes of memory that the server thinks it has. A third of them is for subscriptions. */
const heap = vi.hoisted(() => 27e6)
vi.mock('node:v8', async (original) => ({
  ...await original<object>(), getHeapStatistics: () => ({ heap_size_limit: heap }),
}))

let passed = 0
const clock = performance.now.bind(performance)
performance.now = () => clock() + passed

const parsed = vi.fn<() => undefined>()
/** Pretends to work for this time, by putting the clock forward. */
const work = (milliseconds: number) => void (passed += milliseconds)
let tries = 0
const own = {
  work: method('anyone', [z.number()], (_, milliseconds) => work(milliseconds)),
  workAfterWaiting: method('anyone', [z.number()], async ({ db }, milliseconds) => {
    await pause(1)
    await db.leads.count({})
    work(milliseconds)
  }),
  /** Needs the thread ten times, for a millisecond each. */
  goOn: method('anyone', [], async () => {
    for (let turn = 0; turn < 10; turn++) {
      await resumeAfter(() => pause(0))
      const begin = clock()
      while (clock() < begin + 1) continue
    }
  }),
  hold: method('anyone', [], async ({ lock }) => {
    await lock(newId())
    await pause(5)
  }),
  /** Runs into the statement timeout at the first try, as if somebody else held a lock, and succeeds at the second. */
  wait: method('anyone', [], async ({ database, lock }) => {
    await lock(newId())
    await database.query(`SET LOCAL statement_timeout = ${tries++ ? 0 : 50}`)
    await database.query('SELECT pg_sleep(0.2)')
    return 'done'
  }),
  take: method('anyone', [z.custom<string>((value) => parsed() || String(value).startsWith('good'))], () => 'taken'),
}
const routes: Routes = {
  'POST /api/work': (_, { body }) => {
    work(Number(body))
    return { status: 200 }
  },
}
const letters = {
  every: publication('anyone', [z.string()], (_, professionalId) => [query('leads', { professionalId }, ['name'])]),
  latest: publication('anyone', [z.string()], (_, professionalId) => [
    query('leads', { professionalId }, undefined, { order: '-createdAt', limit: 1 }),
  ]),
  unchanged: publication('anyone', [z.string()], async ({ follow }, professionalId) => {
    await follow(query('leads', { professionalId }))
    return []
  }),
}
const declarations = { methods: { ...methods, ...own }, publications: { ...publications, ...letters }, routes }
const server = await startTestServer({ declarations }, { LIMIT_FACTOR: '1', TRUST_PROXY: '1' })
afterAll(() => server.close())

function pageFrom(ip: string) {
  const { connection, close } = testPage(server, { 'X-Forwarded-For': ip })
  return { call: (name: string, ...args: unknown[]) => connection.call(name, args), close }
}

type Page = ReturnType<typeof pageFrom>

const request = (ip: string, milliseconds: number) => fetch(`${server.address}/api/work`, {
  method: 'POST', headers: { 'X-Forwarded-For': ip }, body: String(milliseconds),
})

it.each([
  ['in a call', '10.1', (page: Page) => page.call('work', 5000)],
  ['after what a call has waited for', '10.2', (page: Page) => page.call('workAfterWaiting', 5000)],
  ['in a request', '10.3', (_: Page, ip: string) => request(ip, 5000)],
])('People who need little time are served before many others who have used a lot %s', async (_, network, use) => {
  const other = pageFrom(`${network}.1.1`)
  await other.call('work', 0)
  const greedy = await Promise.all(Array.from({ length: 20 }, async (_, place) => {
    const ip = `${network}.0.${place}`
    const page = pageFrom(ip)
    await use(page, ip)
    return page
  }))
  let count = 0
  const all = greedy.flatMap((page) => Array.from({ length: 4 }, async () => {
    await page.call('goOn')
    count++
  }))
  await other.call('goOn')
  expect(count).toBeLessThan(10)
  await Promise.all(all)
  for (const page of [...greedy, other]) page.close()
})

it('A call that has stopped the server is refused to the same person, but not to his neighbours', async () => {
  const ip = '203.0.113.15'
  const [culprit, neighbour] = await Promise.all(['Eva', 'Marta'].map((name) => testMember(server, 'client', name)))
  const lines = ['take', 'every'].map((name) => `${Date.now()} ${name} ${ip} ${culprit!.accountId}\n`)
  writeFileSync(join(server.folder, 'standstills'), lines.join(''))
  await loadHangs(server.folder, server.services.limits)
  const enter = async ({ email }: { email: string }) => {
    const page = testPage(server, { 'X-Forwarded-For': ip })
    await page.signIn(email, memberPassword)
    const lists: string[] = []
    const refusals: string[] = []
    for (const name of ['every', 'latest']) {
      page.connection.open(name, ['nobody'], () => lists.push(name), (reason) => refusals.push(reason))
    }
    const taken = await page.connection.call('take', ['good'.padEnd(60_000)]).catch(({ reason }: CallError) => reason)
    await expect.poll(() => lists).toContain('latest')
    await pause(200)
    page.close()
    return { lists: lists.sort(), refusals, taken }
  }
  expect(await enter(neighbour!)).toEqual({ lists: ['every', 'latest'], refusals: [], taken: 'taken' })
  const reason = expect.stringContaining('ha detenido Korvana') as string
  expect(await enter(culprit!)).toEqual({ lists: ['latest'], refusals: [reason], taken: reason })
})

it('Many transactions of one person at the same moment do not delay those of others', async () => {
  const [greedy, other] = [Array.from({ length: 40 }, () => pageFrom('203.0.113.7')), pageFrom('203.0.113.8')]
  for (const page of [...greedy, other]) await page.call('work', 0)
  let count = 0
  const all = greedy.map((page) => page.call('hold').then(() => count++))
  await Promise.race(all)
  await other.call('hold')
  expect(count).toBeLessThan(20)
  await Promise.all(all)
  for (const page of [...greedy, other]) page.close()
})

it('A server can close while somebody\'s long work is still running', async () => {
  let done = 0
  const work = outboxWork('long work of a test', async () => {
    done++
    await pause(5)
  })
  const long = method('anyone', [], (context) => work(context, Array.from({ length: 1000 }, () => ({}))))
  const closing = await startTestServer({ declarations: { methods: { ...methods, long }, publications } })
  const { connection, close } = testPage(closing)
  const answer = connection.call('long', [])
  await expect.poll(() => done).toBeGreaterThan(0)
  await closing.close()
  close()
  await answer
  expect(done).toBeLessThan(1000)
})

it('Invalid data beyond a limit is refused without being parsed, and other people are not affected', async () => {
  const [wrong, other] = [pageFrom('203.0.113.3'), pageFrom('203.0.113.4')]
  const refusals: string[] = []
  for (let count = 0; count < 50; count++) {
    await wrong.call('take', 'x'.repeat(60_000)).catch(({ message }: Error) => refusals.push(message))
  }
  expect(refusals[0]).toContain('No podemos aceptarlo')
  expect(refusals.at(-1)).toContain('demasiados datos que no son válidos')
  expect(parsed.mock.calls.length).toBeLessThan(30)
  expect(await other.call('take', 'good')).toBe('taken')
  for (const page of [wrong, other]) page.close()
})

it('Invalid data of one person does not stop others at his address from signing in and working', async () => {
  const ip = '203.0.113.9'
  const { email } = await testMember(server, 'professional', 'Laura')
  const [wrong, honest] = [pageFrom(ip), pageFrom(ip)]
  const tries = [...Array<string>(150).fill('x'), ...Array<string>(30).fill('x'.repeat(60_000))]
  let last: unknown
  for (const invalid of tries) last = await wrong.call('take', invalid).catch(({ message }: Error) => message)
  expect(last).toContain('demasiados datos que no son válidos')
  await honest.call('login', email, memberPassword)
  expect(await honest.call('take', 'good'.padEnd(60_000))).toBe('taken')
  for (const page of [wrong, honest]) page.close()
})

async function follower(ip: string, subscriptions: number): Promise<WebSocket> {
  const address = `${server.address.replace(/^http/, 'ws')}/socket`
  const socket = new WebSocket(address, { headers: { 'X-Forwarded-For': ip } }).on('error', () => {})
  await once(socket, 'open')
  for (let id = 0; id < subscriptions; id++) socket.send(JSON.stringify(['open', id, 'account', []]))
  return socket
}
const isOpen = ({ readyState }: WebSocket) => readyState === WebSocket.OPEN

it('If subscriptions need too much memory, the largest page of the address with the most is disconnected', async () => {
  const honest = await follower('203.0.113.6', 180)
  const crowd: WebSocket[] = []
  for (let count = 0; count < 8; count++) crowd.push(await follower('203.0.113.5', 150))
  const left = () => crowd.filter(isOpen).length
  await expect.poll(left).toBeLessThan(8)
  expect([left() > 3, isOpen(honest)]).toEqual([true, true])
  for (const socket of [honest, ...crowd]) socket.terminate()
})

it('If memory is full, connected pages stay, and new ones are refused until others have left', async () => {
  const pages: WebSocket[] = []
  const enter = async () => {
    const page = await follower(`198.51.100.${pages.length}`, 15)
    pages.push(page)
    await once(page, 'message')
  }
  await expect((async () => {
    while (pages.length < 100) await enter()
  })()).rejects.toThrow('429')
  expect([pages.length > 20, pages.every(isOpen)]).toEqual([true, true])
  for (const page of pages.splice(0, 5)) page.terminate()
  await expect.poll(() => enter().then(() => 'in', () => 'out')).toBe('in')
  for (const page of pages) page.terminate()
})

it('If memory is full, the pages of somebody with many accounts are disconnected, and not those of a gym', async () => {
  const added = vi.spyOn(ConnectedPages.prototype, 'add')
  const enter = async (ip: string, subscriptions: number) => {
    const page = await follower(ip, subscriptions)
    ;(added.mock.results.at(-1)!.value as Requester).account = newId()
    await once(page, 'message')
    return page
  }
  const gym: WebSocket[] = []
  const many: WebSocket[] = []
  while (gym.length < 12) gym.push(await enter('203.0.113.10', 8))
  while (many.length < 40) many.push(await enter('203.0.113.11', 30))
  expect([gym.every(isOpen), many.filter(isOpen).length < 40]).toEqual([true, true])
  for (const page of [...gym, ...many]) page.terminate()
})

it('If many pages connect at the same moment, only so many are accepted as fit into memory', async () => {
  const comers = await Promise.allSettled(Array.from({ length: 100 }, (_, index) => follower(`192.0.2.${index}`, 0)))
  const pages = comers.flatMap((comer) => (comer.status === 'fulfilled' ? [comer.value] : []))
  expect([pages.length > 20, pages.length < 50]).toEqual([true, true])
  for (const page of pages) for (let id = 0; id < 16; id++) page.send(JSON.stringify(['open', id, 'account', []]))
  await pause(500)
  expect(pages.every(isOpen)).toBe(true)
  for (const page of pages) page.terminate()
})

const counted = vi.spyOn(ConnectedPages.prototype, 'hold')
const held = () => counted.mock.calls.reduce((sum, [, load, bytes]) => sum + (load === 'followed' ? bytes : 0), 0)

it.each([
  ['when a list has been read again', 'latest', 0],
  ['when nothing has changed by what was read', 'unchanged', 125],
] as const)('Memory that was needed for pages is no longer counted %s', async (_, name, removed) => {
  const { leads } = server.services.db
  const professionalId = newId()
  const letter = { email: '', name: 'x'.repeat(100_000), surname: '', professionalId }
  const insert = (createdAt: string) => leads.insert({ ...letter, createdAt })
  const [, latest] = [await insert('2026-01-01'), await insert('2026-01-02')]
  const page = testPage(server)
  await new Promise<void>((ready) => void page.connection.open(name, [professionalId], ready))
  await expect.poll(held).toBeLessThan(50_000)
  const before = held()
  await leads.remove(latest._id)
  await pause(200)
  await expect.poll(held).toBe(before - removed)
  page.close()
  await expect.poll(held).toBe(0)
})

it('An open subscription counts with memory for each of its documents, until it is closed', async () => {
  const { leads } = server.services.db
  const professionalId = newId()
  const letter = { email: '', name: 'Eva', surname: '', professionalId, createdAt: '' }
  await Promise.all(Array.from({ length: 200 }, () => leads.insert(letter)))
  const page = testPage(server)
  await new Promise<void>((ready) => void page.connection.open('every', [professionalId], ready))
  await expect.poll(held).toBeGreaterThan(200 * 125)
  await expect.poll(held).toBeLessThan(200 * 125 + 10_000)
  page.close()
  await expect.poll(held).toBe(0)
})

it('Memory for a page that was closed while its list was being read is no longer counted', async () => {
  const { database, db } = server.services
  const professionalId = newId()
  await db.leads.insert({ email: '', name: 'x'.repeat(100_000), surname: '', professionalId, createdAt: '' })
  const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`)
  await once(socket, 'open')
  const ask = database.query
  const asked = vi.spyOn(database, 'query').mockImplementationOnce(async (...question) => {
    socket.terminate()
    await pause(200)
    return ask(...question)
  })
  socket.send(JSON.stringify(['open', 1, 'latest', [professionalId]]))
  await expect.poll(() => asked.mock.settledResults[0]?.type).toBe('fulfilled')
  await expect.poll(held).toBe(0)
  asked.mockRestore()
})

describe.runIf(process.env.TEST_DATABASE_URL)('A database server', () => {
  const { database } = server.services
  /** Makes everything that follows count as work for this person. */
  async function workFor(ip: string, account?: string): Promise<Requester> {
    const requester = new Requester(ip)
    requester.account = account
    await resume({ name: 'page', requester })
    return requester
  }

  it('ends the statements of pages after 30 s, but lets those of jobs take their time', async () => {
    const longest = async () => {
      const held = await database.hold()
      const answers = await Promise.all([database, held].map((asked) => asked.query('SHOW statement_timeout')))
      held.release()
      return answers.map(([row]) => row?.statement_timeout)
    }
    expect(await longest()).toEqual(['0', '0'])
    await workFor('203.0.113.1')
    expect(await longest()).toEqual(['30s', '30s'])
  })

  it('stores a change at the second try if the first one has timed out', async () => {
    const { connection, close } = testPage(server, { 'X-Forwarded-For': '203.0.113.5' })
    vi.spyOn(console, 'error').mockImplementationOnce(() => {})
    expect(await connection.call('wait', [], newId())).toBe('done')
    expect(tries).toBe(2)
    close()
  })

  it.each([
    ['his neighbours', '203.0.113.6', 1],
    ['people elsewhere', '203.0.113.7', 10],
  ])('answers %s at once, however many slow queries are waiting', async (_, ip, accounts) => {
    const holder = await database.hold()
    await holder.query('SELECT pg_advisory_lock(1)')
    const slow = Array.from({ length: 20 }, async (_, place) => {
      await workFor('203.0.113.6', `greedy${place % accounts}`)
      await database.query('SELECT pg_advisory_xact_lock(1)')
    })
    await workFor(ip, 'other')
    await expect(database.query('SELECT 1 AS quick')).resolves.toEqual([{ quick: 1 }])
    await holder.query('SELECT pg_advisory_unlock(1)')
    holder.release()
    await Promise.all(slow)
  })

  it('lets nobody wait because a neighbour holds a connection', async () => {
    const hold = async (account: string) => {
      await workFor('203.0.113.4', account)
      return database.hold()
    }
    const long = await hold('long')
    for (let place = 0; place < 10; place++) {
      await expect(hold(`account${place}`).then((held) => held.release())).resolves.toBeUndefined()
    }
    long.release()
  })

  it('keeps a connection for people elsewhere, however many accounts write at one address', async () => {
    const hold = async (ip: string, account: string) => {
      await workFor(ip, account)
      return database.hold()
    }
    const greedy = Array.from({ length: 10 }, (_, place) => hold('203.0.113.1', `account${place}`))
    const other = hold('203.0.113.2', 'account9').then((held) => held.release())
    await expect(other).resolves.toBeUndefined()
    // Released one by one, since it is not known which of them gets a connection first.
    await Promise.all(greedy.map((held) => held.then(({ release }) => release())))
  })
})
