import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { searching, tagged } from '@/both/platform/selector'
import type { Client } from '@/collections/clients'
import type { Exercise } from '@/collections/workouts'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { megabytesIn, noise } from '../server/load'
import { slowLine } from '../server/slowLine'
import { startTestServer, type TestPage, testPage } from '../server/support'
import { median, medianOf, tell, timeOf } from './figures'

/** Measures large records, large libraries and slow connections, on the embedded database in a folder. */
const publications = {
  record: publication('anyone', [z.string()], (_, _id) => [query('clients', { _id })]),
  search: publication('anyone', [z.string(), z.array(z.string())], (_, typed, tags) => {
    const wanted = { anyOf: [{ team: 'own' }, { public: true }], name: searching(typed), tags: tagged(tags, 'or') }
    return [query('exercises', wanted, undefined, { order: 'name', limit: 20 })]
  }),
}
const methods = {
  read: method('anyone', [], ({ db }) => db.clients.count({ userId: 'nobody' })),
  mark: method('anyone', [z.string(), z.string()], async ({ db }, id, tag) => {
    await db.clients.update(id, (client) => (client.tags = [tag]))
  }),
}

const declarations = { methods, publications }
const server = await startTestServer({ declarations, throwaway: false }, { DATABASE_URL: '' })
const { db } = server.services
const page = testPage(server)

const open = ({ connection }: TestPage, name: string, ...args: unknown[]) =>
  new Promise<() => void>((resolve) => {
    const close = connection.open(name, args, () => resolve(close))
  })

const largeClient = (kilobytes: number) => db.clients.insert({
  userId: noise(10),
  evolution: { checks: Array.from({ length: kilobytes }, () => ({ notes: noise(1000) })) },
} as unknown as Client)

async function searches(): Promise<void> {
  const words = ['Press', 'Remo', 'Sentadilla', 'Extensión', 'Elevación', 'Jalón', 'Zancada']
  for (let i = 0; i < 2000; i++) {
    const name = `${words[i % words.length]} con mancuerna ${i}`
    await db.exercises.insert({ name, public: true, description: noise(300), tags: [`t${i % 9}`] } as Exercise)
  }
  const cases = [['a word', 'extension', []], ['nothing', '', []], ['tags', 'a', ['t1', 't2']]] as const
  for (const [name, typed, tags] of cases) {
    const time = await medianOf(100, () => timeOf(async () => (await open(page, 'search', typed, tags))()))
    tell(`the first 20 of 2000 exercises, searched by ${name}`, time, ' ms')
  }
}

async function marks(): Promise<void> {
  const { _id } = await largeClient(150)
  await open(page, 'record', _id)
  let received = 0
  page.sockets().at(-1)!.on('message', (data: Buffer) => (received += data.length))
  const bystander = testPage(server)
  const waits: number[] = []
  const burst = { isOver: false }
  const standing = (async () => {
    // Counts from when the call was due, because the bystander shares this thread.
    const call = () => pause(20).then(() => bystander.connection.call('read', []))
    while (!burst.isOver) waits.push((await timeOf(call)) - 20)
  })()
  for (let round = 0; round < 6; round++) {
    await Promise.all(Array.from({ length: 500 }, (_, i) => page.connection.call('mark', [_id, `${round}.${i}`])))
  }
  burst.isOver = true
  await standing
  bystander.close()
  tell('the folder after 3000 changes of a 150 kB record', megabytesIn(server.folder), ' MB')
  tell('sent to its page for each of them', received / 3000, ' bytes')
  tell('a bystander waits meanwhile', median(waits), ' ms')
  tell('in 99 of 100 calls at most', waits.toSorted((a, b) => a - b)[Math.floor(waits.length * 0.99)]!, ' ms')
}

async function slowly(): Promise<void> {
  const { _id } = await largeClient(2200)
  const line = await slowLine(server, 50_000)
  const far = testPage(line)
  const time = await timeOf(() => Promise.race([open(far, 'record', _id), pause(90_000)]))
  tell('a subscription of 2.2 MB at 400 kbit/s', time / 1000, ' s')
  tell('lines given up meanwhile', far.sockets().length - 1)
  far.close()
  line.close()
}

await searches()
await marks()
await slowly()
page.close()
await server.close()
