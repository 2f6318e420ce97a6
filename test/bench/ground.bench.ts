import { performance } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { computed } from 'vue'
import WebSocket, { WebSocketServer } from 'ws'
import { z } from 'zod'
import { Cache } from '@/client/platform/connection/cache'
import type { Client } from '@/collections/clients'
import { type Method, method, type Publication, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { startTestServer, testPage } from '../server/support'
import { median, medianOf, tell, timeOf } from './figures'

/** Measures calls, writes and cached queries, each beside a bare figure of the same run. */
const publications: Record<string, Publication> = {
  team: publication('anyone', [z.string()], (_, team) => [
    query('clients', { 'subscriptionData.professionalId': team }, ['personalData.name', 'tags']),
  ]),
}
const methods: Record<string, Method> = {
  nothing: method('anyone', [], () => {}),
  tag: method('anyone', [z.string(), z.string()], async ({ db }, id, tag) => {
    await db.clients.update(id, (client) => (client.tags = [tag]))
  }),
}

const open = (page: ReturnType<typeof testPage>, name: string, ...args: unknown[]) =>
  new Promise<void>((resolve) => void page.connection.open(name, args, resolve))

const server = await startTestServer({ declarations: { methods, publications } }, { DATABASE_URL: '' })
const page = testPage(server)
await page.connection.call('nothing', [])

async function perSecond(act: () => Promise<unknown>): Promise<number> {
  for (let i = 0; i < 2000; i++) await act()
  const count = 10_000
  const start = performance.now()
  for (let i = 0; i < count; i++) await act()
  return (count / (performance.now() - start)) * 1000
}

async function roundTrips(): Promise<void> {
  const echo = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  echo.on('connection', (socket) => socket.on('message', (data: Buffer) => socket.send(data.toString())))
  await new Promise((resolve) => echo.once('listening', resolve))
  const socket = new WebSocket(`ws://127.0.0.1:${(echo.address() as { port: number }).port}`)
  await new Promise((resolve) => socket.once('open', resolve))
  const bytes = JSON.stringify(['call', 12345, 'nothing', []])
  const bare = async () =>
    perSecond(() => new Promise((resolve) => {
      socket.once('message', resolve)
      socket.send(bytes)
    }))
  // In turns, so that a busy moment of the machine affects both.
  const shares: number[] = []
  let calls = 0
  for (let i = 0; i < 5; i++) {
    const echoed = await bare()
    calls = await perSecond(() => page.connection.call('nothing', []))
    shares.push((calls / echoed) * 100)
  }
  tell('calls of an empty method per second', calls)
  tell('share of the round trips of a bare echo', median(shares), ' %')
  socket.close()
  echo.close()
}

const client = (team: string) => ({
  userId: `${team}-${Math.random()}`,
  personalData: { name: 'ANA', surname: 'GIL', email: 'ana@example.com' },
  subscriptionData: { professionalId: team },
}) as unknown as Client

async function writes(): Promise<void> {
  const { _id } = await server.services.db.clients.insert(client('watched'))
  const other = testPage(server)
  await open(other, 'team', 'watched')
  let count = 0
  const arrival = async () => {
    const tag = String(count++)
    const start = performance.now()
    const written = page.connection.call('tag', [_id, tag])
    while (other.cache.collection('clients').get(_id)?.tags?.[0] !== tag) {
      await new Promise((resolve) => setImmediate(resolve))
    }
    const time = performance.now() - start
    await written
    return time
  }
  const write = (seed?: string) => timeOf(() => page.connection.call('tag', [_id, String(count++)], seed))
  const crowd = Array.from({ length: 20 }, () => testPage(server))
  const subscribe = (each: number, from: number) =>
    Promise.all(crowd.flatMap((one, index) =>
      Array.from({ length: each }, (_, i) => open(one, 'team', `${index}-${from + i}`))))
  await subscribe(25, 0)
  tell('a write in another page with 500 other subscriptions', await medianOf(500, arrival), ' ms')
  await subscribe(75, 25)
  const crowded = await medianOf(1000, write)
  // The bare figure comes last, because code that has run for a while is faster.
  for (const one of crowd) one.close()
  const watchers = server.services.changes.watchers('clients')
  for (let i = 0; watchers.size > 1 && i < 300; i++) await pause(10)
  const alone = await medianOf(1000, write)
  tell('a write', alone, ' ms')
  const remembered = await medianOf(1000, () => write(`seedofacall${count}`))
  tell('a write that is remembered, as those of pages are', remembered, ' ms')
  tell('slower by 2000 subscriptions that it does not touch', (crowded / alone - 1) * 100, ' %')
  other.close()
}

function cachedQuery(): void {
  const cache = new Cache()
  const clients = cache.collection('clients')
  const documents = Array.from({ length: 5000 }, (_, i) => ({ ...client(`team${i % 250}`), _id: `c${i}` }))
  cache.replace(1, [['clients', documents]])
  const shown = computed(() => clients.find(({ subscriptionData }) => subscriptionData.professionalId === 'team7'))
  const times = Array.from({ length: 200 }, (_, i) => {
    cache.set(1, 0, { ...documents[i]!, tags: [String(i)] } as Client)
    const start = performance.now()
    if (shown.value.length !== 20) throw new Error('Not the documents asked for')
    return performance.now() - start
  })
  tell('a cached query of 20 out of 5000 documents after a change', median(times), ' ms')
}

await roundTrips()
await writes()
cachedQuery()
page.close()
await server.close()
