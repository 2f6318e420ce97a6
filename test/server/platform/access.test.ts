import { afterAll, describe, expect, it } from 'vitest'
import * as areas from '@/server/areas'
import type { Area } from '@/server/platform/area'
import { slowQueries } from '../rights/questions'
import type { SamplesFile } from '../rights/sample'
import { unbounded } from '../rights/shapes'
import { faultsOf } from '../rights/trial'
import { witness } from '../rights/witness'
import { testServer } from '../support'

/**
 * Tests that nobody can read or change what is not his, whatever he calls, and that every argument has a maximum size.
 * Each method and publication is tried with the samples of its area. When tests of an area are run, this runs for that
 * area, too (`scripts/test.mjs`).
 */

const files = Object.values(import.meta.glob<SamplesFile>('../*/samples.ts', { eager: true }))

const environment: Record<string, string> = {}
for (const file of files) Object.assign(environment, await file.environment?.())
const server = await testServer(environment)
afterAll(() => server.close())
const deeds = witness(server.services)
const slow = slowQueries(server.services.database)

const kinds = ['methods', 'publications'] as const
const declaring = Object.entries<Area>(areas).filter(([, declared]) => kinds.some((kind) => declared[kind]))
const named = declaring.filter(([area]) => process.env.TEST_AREAS?.split(' ').includes(area))

describe.each(named.length ? named : declaring)('%s', (area, declared) => {
  const declarations = kinds.flatMap((kind) =>
    Object.entries(declared[kind] ?? {}).map(([name, { args }]) => [name, kind, args] as const))

  it.each(declarations)('%s protects the data of others, and limits its arguments', async (name, kind, shapes) => {
    const samples = files.flatMap((file) => file[kind]?.[name] ?? [])
    const faults = samples.length
      ? await faultsOf({ server, deeds, kind, name, shapes }, samples)
      : [`no sample among the ${kind} of test/server/${area}/samples.ts`]
    const endless = unbounded(shapes).map((place) => `no bound for the argument at ${place}`)
    expect([...endless, ...faults, ...(await slow())]).toEqual([])
  })
})
