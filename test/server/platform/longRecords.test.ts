import { afterAll, expect, it } from 'vitest'
import { z } from 'zod'
import { Refusal } from '@/both/platform/caller'
import { batchesOf } from '@/server/platform/database/batches'
import { type Context, method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { seededRandom } from '../../random'
import { startTestServer, testPage, unique } from '../support'

/** Compares a client's record with a plain object after random changes of both: every read has to find the same. */

interface Part {
  [list: string]: string[] | undefined
}
interface Client {
  [part: string]: Part
}
interface Place {
  name: string
  list: string
  /** `personalData`, which contains the forms. */
  personal: Part
  text: string
}

/** The lists that grow over the years. */
const lists = [
  ['evolution', 'checks'], ['evolution', 'photos'], ['nutrition', 'plan'], ['personalData', 'forms'],
] as const

const changes: ((part: Part, place: Place, client: Client) => unknown)[] = [
  (part, { list, text }) => (part[list] = [...part[list] ?? [], text]),
  (part, { list, text }) => (part[list] ??= []).push(text),
  (part, { list, text }) => (part[list] = Array.from({ length: 30 }, () => text)),
  (part, { list }) => part[list]?.splice(1),
  (part, { list, personal }) => ([part[list], personal.forms] = [personal.forms, part[list]]),
  (part, { list }) => (part[list] = undefined),
  (part, { list }) => delete part[list],
  (part, { list, text }) => delete part[list] && (part[list] = [text]),
  (part, { text }) => (part.beside = [text]),
  (part, { name, text }, client) => (client[name] = { ...part, beside: [text] }),
  (part, { name }, client) => (client[name] = structuredClone(part)),
  (_, { name, list, text }, client) => (client[name] = { [list]: [text] }),
  (_, { name }, client) => delete client[name],
  (_, { text }, client) => Object.assign(client, { tags: [text] }),
]

type Work = (context: Context) => Promise<void>
const works = new Map<string, Work>()
const declarations = {
  methods: { work: method('anyone', [z.string()], (context, name) => works.get(name)!(context)) },
  publications: { client: publication('anyone', [z.string()], (_, _id) => [query('clients', { _id })]) },
}
/** Two servers, if they can share the database. */
const servers = [await startTestServer({ declarations })]
if (process.env.TEST_DATABASE_URL) servers.push(await startTestServer({ declarations }))
const pages = servers.map((server) => testPage(server))
afterAll(async () => {
  for (const page of pages) page.close()
  await Promise.all(servers.map((server) => server.close()))
})

it.each([1, 2, 3])('After random changes, every read of a long record finds the same, seed %i', async (seed) => {
  const luck = seededRandom(seed)
  const anyOf = <T>(all: readonly T[]) => all[Math.floor(luck() * all.length)]!
  const [id, neighbour] = [unique('client'), unique('client')]
  const { db } = servers[0]!.services
  for (const _id of [id, neighbour]) await db.clients.insert({ _id, userId: _id, subscriptionData: {} } as never)
  for (const page of pages) await new Promise<void>((ready) => void page.connection.open('client', [id], ready))
  let expected = (await db.clients.get(id)) as unknown as Client

  function anyChange() {
    const [change, [name, list], text] = [anyOf(changes), anyOf(lists), `${luck()}`.repeat(20)]
    return (client: Client) => {
      const personal = (client.personalData ??= {})
      change((client[name] ??= {}), { name, list, personal, text }, client)
    }
  }

  function call(work: Work): Promise<unknown> {
    const name = unique('seedofacall')
    works.set(name, work)
    return anyOf(pages).connection.call('work', [name], name)
  }

  for (let step = 0; step < 50; step++) {
    const some = Array.from({ length: 1 + luck() * 3 }, anyChange)
    const [read, isAmongOthers, fails] = [anyOf(['', id, neighbour]), luck() < 0.2, luck() < 0.2]
    const called = call(async ({ db: { clients } }) => {
      for (const change of some) {
        if (read) await clients.get(read)
        if (isAmongOthers) await clients.updateEach([id, neighbour], change as never)
        else await clients.update(id, change as never)
      }
      if (fails) throw new Refusal('No.')
    })
    if (fails) await expect(called).rejects.toMatchObject({ reason: 'No.' })
    else {
      await called
      for (const change of some) change(expected)
      expected = JSON.parse(JSON.stringify(expected)) as Client
    }

    const message = `step ${step}`
    for (const { services } of servers) expect(await services.db.clients.get(id), message).toEqual(expected)
    expect(await db.clients.find({ _id: id }), message).toEqual([expected])
    let atNight: object | undefined
    for await (const batch of batchesOf<object>(servers[0]!.services, 'clients', 'doc')) {
      atNight ??= batch.find((one) => one.id === id)?.found
    }
    expect(atNight, message).toEqual(expected)
    for (const page of pages) {
      await expect.poll(() => page.cache.collection('clients').get(id), { message, interval: 5 }).toEqual(expected)
    }
  }
})
