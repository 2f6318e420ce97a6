import { afterAll, expect, it } from 'vitest'
import * as areas from '@/server/areas'
import type { Area } from '@/server/platform/area'
import { createPeople, ownToken, type Part } from '../rights/people'
import type { Sample, SamplesFile } from '../rights/sample'
import { testPage, testServer } from '../support'

/** Tests that publications no longer send what was removed. */

const files = Object.values(import.meta.glob<SamplesFile>('../*/samples.ts', { eager: true }))
const environment: Record<string, string> = {}
for (const file of files) Object.assign(environment, await file.environment?.())
const server = await testServer(environment)
afterAll(() => server.close())

const removable = [
  'calEvents', 'calEventsProf', 'liveSessions', 'exercises', 'workouts', 'programs', 'nutritionPlans', 'food',
  'recipes', 'videoSessions', 'filesForClients', 'addons', 'messages',
] as const
const partOf = {
  visitor: 'visitor', member: 'client', client: 'client',
  trainer: 'owner', owner: 'owner', collaborator: 'collaborator',
} as const

/** Returns what the publication still sends after all that it had sent was removed. */
async function givenAfterRemoval(name: string, sample: Sample<readonly unknown[]>) {
  const part: Part = partOf[sample.by]
  const { own } = await createPeople(server.services, part)
  await sample.given?.(own)
  const args = (await sample.args?.(own)) ?? []

  async function given() {
    const page = testPage(server)
    if (part !== 'visitor') await page.call('resume', own[part].accountId, ownToken)
    await sample.before?.(page, own)
    await new Promise<void>((ready) => void page.connection.open(name, args, ready))
    const found = removable.flatMap((collection) =>
      page.cache.collection(collection).find().map(({ _id }) => [collection, _id] as const))
    page.close()
    return found
  }

  for (const [collection, id] of await given()) {
    const stored = server.services.db[collection]
    await stored.update(id, (document: { removed?: boolean }) => void (document.removed = true))
  }
  return given()
}

const publications = Object.values<Area>(areas).flatMap((area) => Object.keys(area.publications ?? {}))
/** Exercises that a client has been given stay readable when her trainer removes them from the library. */
const keepsRemoved = ['exercisesClient']

it.each(publications.filter((name) => !keepsRemoved.includes(name)))('%s sends nothing removed', async (name) => {
  for (const sample of files.flatMap((file) => file.publications?.[name] ?? [])) {
    expect(await givenAfterRemoval(name, sample)).toEqual([])
  }
})
