import { setImmediate as tick } from 'node:timers/promises'
import { afterAll, expect, it } from 'vitest'
import type { Sets } from '@/both/platform/protocol'
import { isRecord } from '@/both/platform/selector'
import { mutations } from '@/client/platform/connection/mutations'
import { carryThrough, newCall } from '@/client/platform/connection/optimistic'
import type { Document } from '@/collections/types'
import { createPeople, type Part } from '../rights/people'
import type { Sample, SamplesFile } from '../rights/sample'
import { collectionNames } from '../rights/witness'
import { memberPassword, testPage, testServer } from '../support'

/**
 * Tests optimistic updates. What somebody has created offline can be changed and removed before the server knows of it.
 * So the page has to give it the id that it will get on the server, and that nothing else gets.
 */

const files = Object.values(import.meta.glob<SamplesFile>('../*/samples.ts', { eager: true }))
const environment: Record<string, string> = {}
for (const file of files) Object.assign(environment, await file.environment?.())
const server = await testServer(environment)
afterAll(() => server.close())
const all: Record<string, { find(selector: object): Promise<Document[]> }> = server.services.db
const parts: Partial<Record<Sample['by'], Part>> = { member: 'client', trainer: 'owner' }

/** Returns everything whose id begins with the idempotency key of the call, also inside of documents. */
function madeBy(seed: string, value: unknown): [id: string, made: object][] {
  if (Array.isArray(value)) return value.flatMap((each) => madeBy(seed, each))
  if (!isRecord(value)) return []
  const id = value._id ?? value.id
  const own: [string, object][] = typeof id === 'string' && id.startsWith(seed) ? [[id, value]] : []
  return [...own, ...Object.values(value).flatMap((each) => madeBy(seed, each))]
}

/** Leaves out current times and empty fields: the clocks differ, and the server does not store empty fields. */
const comparable = (made: [string, object][]) =>
  JSON.parse(JSON.stringify(Object.fromEntries(made)), (_, value: unknown) => {
    const isNow = typeof value === 'string' && Math.abs(Date.parse(value) - Date.now()) < 60_000
    return isNow || value === '' ? undefined : value
  }) as Record<string, object>

/** Makes the call on a page that has all documents. Returns what it has created there at once, and on the server. */
async function make(name: string, sample: Sample) {
  const { own } = await createPeople(server.services, parts[sample.by] ?? (sample.by as Part))
  await sample.given?.(own)
  const args = (await sample.args?.(own)) ?? []
  const page = testPage(server)
  const login = await page.signIn(own.me.email, memberPassword)
  await sample.before?.(page, own)
  const stored = () => Promise.all(collectionNames.map(async (name): Promise<[typeof name, Document[]]> =>
    [name, await all[name]!.find({})]))
  page.cache.replace(0, (await stored()) as Sets)

  const call = newCall(name, args)
  const shown = () => collectionNames.map((name) => page.cache.collection(name as never).find())
  const before = JSON.stringify(shown())
  const answer = carryThrough({ ...page, login: () => login }, call)
  await tick()
  const shows = JSON.stringify(shown()) !== before
  const onPage = comparable(madeBy(call.seed, shown()))
  await answer
  page.close()
  return { shows, onPage, onServer: comparable(madeBy(call.seed, await stored())) }
}

it('A call shows at once, and what it creates has the same id on the page and on the server', async () => {
  const making = new Set<string>()
  const silent = new Set(mutations.keys())
  for (const name of mutations.keys()) {
    for (const sample of files.flatMap((file) => file.methods?.[name] ?? [])) {
      const { shows, onPage, onServer } = await make(name, sample)
      if (shows) silent.delete(name)
      expect.soft(onServer, name).toMatchObject(onPage)
      if (Object.keys(onPage).length) making.add(name)
    }
  }
  expect([...silent]).toEqual([])
  expect([...making]).toEqual(expect.arrayContaining(['createCalEventProf', 'addMessage', 'addWorkoutPrivate']))
})
