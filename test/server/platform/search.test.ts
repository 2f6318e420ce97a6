import { afterAll, expect, it, vi } from 'vitest'
import { z } from 'zod'
import { inOrder } from '@/both/platform/order'
import {
  before,
  between,
  containingAny,
  from,
  matcher,
  searching,
  type Selector,
  tagged,
} from '@/both/platform/selector'
import type { Food } from '@/collections/nutrition'
import type { Exercise } from '@/collections/workouts'
import { readTogether } from '@/server/platform/database/engines/together'
import { method, publication } from '@/server/platform/declare'
import { LiveQuery, query } from '@/server/platform/live/liveQuery'
import { blocksReadFor, noise } from '../load'
import { startTestServer, testPage, unique } from '../support'

const methods = { nothing: method('anyone', [], () => {}) }
const publications = {
  first: publication('anyone', [z.string(), z.string(), z.number()], (_, team, typed, limit) => [
    query('exercises', { team, name: searching(typed) }, ['name'], { order: 'name', limit }),
  ]),
}

const server = await startTestServer({ declarations: { methods, publications } })
afterAll(() => server.close())

const add = (team: string, name: string, more: object = {}) =>
  server.services.db.exercises.insert({ team, name, description: name, ...more } as Exercise)
const names = (documents: { name: string }[]) => documents.map(({ name }) => name)

it('Searches, tags and ranges find the same in the database as in memory', async () => {
  const team = unique('team')
  const all = await Promise.all([
    add(team, 'Jamón', { tags: ['a', 'b'], url: 9, createdAt: '2026-01-01' }),
    add(team, 'PIÑA 100%', { tags: ['a'], url: 10, createdAt: '2026-02-01' }),
    add(team, 'Press (a.b) \\_', { tags: ['c'], url: '10', createdAt: '2026-03-01' }),
    add(team, 'ЖИМ Ø'),
    add(team, 'Panceta', { otherNames: 'bacon, tocino' }),
    add(team, "Farmer's walk"),
    add(team, 'Child’s pose', { tags: 'z' }),
  ])
  const cases: [Selector<Exercise>, found: number[]][] = [
    [{ name: searching(' jamon ') }, [0]],
    [{ name: searching('JAMO\u0301N') }, [0]],
    [{ description: searching('piña') }, [1]],
    [{ name: searching('жим ø') }, [3]],
    [{ name: searching('%') }, [1]],
    [{ name: searching('.') }, [2]],
    [{ name: searching(') \\_') }, [2]],
    [{ name: searching('press jamones') }, []],
    [{ name: searching('a.b press') }, [2]],
    [{ name: searching('jamones') }, [0]],
    [{ name: searching('tocino panceta') }, [4]],
    [{ name: searching('farmer’s') }, [5]],
    [{ name: searching("child's") }, [6]],
    [{ ownerName: searching('') }, [0, 1, 2, 3, 4, 5, 6]],
    [{ url: searching('10') }, [2]],
    [{ tags: tagged(['a', 'b'], 'and') }, [0]],
    [{ tags: tagged(['b', 'c'], 'or') }, [0, 2]],
    [{ tags: tagged([], 'or') }, [0, 1, 2, 3, 4, 5, 6]],
    [{ tags: containingAny([]) }, []],
    [{ tags: containingAny(['c', 'z']) }, [2]],
    [{ createdAt: between('2026-02-01', '2026-03-01') }, [1]],
    [{ url: between(9, 10) }, [0]],
    [{ url: from(9) }, [0, 1]],
    [{ url: before(100) }, [0, 1]],
    [{ url: from('0') }, [2]],
  ]
  for (const [selector, found] of cases) {
    const expected = names(found.map((index) => all[index]!)).sort()
    const stored = await server.services.db.exercises.find({ team, ...selector })
    expect(names(stored).sort(), JSON.stringify(selector)).toEqual(expected)
    expect(names(all.filter(matcher(selector))).sort(), JSON.stringify(selector)).toEqual(expected)
  }
})

it('A filter with 200 tags takes hardly longer than one with a single tag, even for large documents', async () => {
  const team = unique('team')
  await Promise.all(Array.from({ length: 30 }, () => add(team, 'Remo', { tags: ['a'], notes: noise(60_000) })))
  const { database, db } = server.services
  const work = (count: number) => {
    const tags = containingAny(Array.from({ length: count }, (_, index) => `tag ${index}`))
    return blocksReadFor(database, () => db.exercises.count({ team, tags }))
  }
  expect(await work(200)).toBeLessThan(10 * await work(1))
})

it.each(['name', 'description', '-name'] as const)('Texts are sorted by %s in Spanish order', async (order) => {
  const team = unique('team')
  const dictionary = [
    '', '3 series', '21 curls', 'abdominal', 'Ábside', 'Acera', 'Día 2', 'día 2,5', 'Dia 010', 'Día 100', 'Nube',
    'Nzinga', 'Ñandú', 'ñu', 'Oso', 'Press banca', 'Press-militar', 'Pressing', '💪 Remo', '¡Vamos!', 'Zancada',
  ]
  const all = await Promise.all(dictionary.map((name) => add(team, name)))
  const expected = order === '-name' ? dictionary.toReversed() : dictionary
  expect(names(await server.services.db.exercises.sorted({ team }, order, 100, ['name']))).toEqual(expected)
  expect(names(inOrder(all.toReversed(), order))).toEqual(expected)
})

it('Numbers are sorted by size', async () => {
  const { food } = server.services.db
  const team = unique('team')
  const values = [undefined, -3, 2.25, 2.5, 9, 10]
  const all = await Promise.all(values.map((ownerName) => food.insert({ team, ownerName } as unknown as Food)))
  expect(await food.sorted({ team }, 'ownerName', 10)).toEqual(all)
  expect(inOrder(all.toReversed(), 'ownerName')).toEqual(all)
})

it('A live search always has the first names, and a higher limit extends the same list', async () => {
  const team = unique('team')
  const stored = await Promise.all(['Remo 10', 'Remo 9', 'Remo 9', 'Remo 9', 'Salto'].map((name) => add(team, name)))
  const page = testPage(server)
  const open = (limit: number) =>
    new Promise<void>((ready) => void page.connection.open('first', [team, 'remo', limit], ready))
  const shown = async () => {
    await page.connection.call('nothing', [])
    return inOrder(page.cache.collection('exercises').find(), 'name')
  }
  await open(2)
  const two = await shown()
  await open(3)
  expect((await shown()).slice(0, 2)).toEqual(two)
  expect(names(await shown())).toEqual(['Remo 9', 'Remo 9', 'Remo 9'])
  await add(team, 'Remo 11')
  await server.services.db.exercises.update(stored[4]!._id, (exercise) => (exercise.name = 'Rémo 1'))
  expect(names(await shown())).toEqual(['Rémo 1', 'Remo 9', 'Remo 9'])
  page.close()
})

it('A live search with a limit has the best matches', async () => {
  const team = unique('team')
  const [far] = await Promise.all(['Embarrado', 'Con barras', 'Remo (barra)', 'Barrabás', 'Barra'].map((name) =>
    add(team, name, { otherNames: 'barra' })))
  const page = testPage(server)
  const shown = async () => {
    await page.connection.call('nothing', [])
    return names(page.cache.collection('exercises').find()).sort()
  }
  await new Promise<void>((ready) => void page.connection.open('first', [team, 'barra', 4], ready))
  expect(await shown()).toEqual(['Barra', 'Barrabás', 'Con barras', 'Remo (barra)'])
  await add(team, 'Barra alta')
  await server.services.db.exercises.update(far!._id, (exercise) => (exercise.name = 'Barra baja'))
  expect(await shown()).toEqual(['Barra', 'Barra alta', 'Barra baja', 'Barrabás'])
  page.close()
})

it('Similar searches at the same moment share a statement, but not the failure of one of them', async () => {
  const { database, changes } = server.services
  const teams = [unique('team'), unique('team')]
  for (const name of ['Remo', 'Salto', 'Sentadilla']) await Promise.all(teams.map((team, at) => add(team, name + at)))
  async function search(team: string, typed: string, limit: number) {
    const wanted = query('exercises', { team, name: searching(typed) }, ['name'], { order: 'name', limit })
    const live = new LiveQuery(wanted, database, changes, { send() {}, drop() {}, settling() {} })
    return names((await live.open().finally(() => live.close())).map((text) => JSON.parse(text) as Exercise))
  }
  const searches = () => Promise.all([search(teams[0]!, 's', 1), search(teams[0]!, '"', 5), search(teams[1]!, 's', 5)])
  const found = [['Salto0'], [], ['Salto1', 'Sentadilla1']]
  const statements = vi.spyOn(database, 'query')
  expect(await searches()).toEqual(found)
  // On a busy machine the first statement may run out of time, and leave some searches to another one.
  expect(String(statements.mock.calls[0]![1])).toMatch(new RegExp(teams.join('.*')))
  statements.mockRestore()
  const failing = search(teams[0]!, 's', -1).catch(String)
  expect(await searches()).toEqual(found)
  expect(await failing).toContain('LIMIT must not be negative')
})

it('Slow queries at the same moment do not share one statement, which would delay others', async () => {
  const { database } = server.services
  const statements = vi.spyOn(database, 'query')
  const count = (most: string) =>
    readTogether(database, 'SELECT count(*)::int AS found FROM generate_series(1, $1::int)', [most])
  expect(await Promise.all(['300001', '300002', '300003'].map(count)))
    .toMatchObject([[{ found: 300_001 }], [{ found: 300_002 }], [{ found: 300_003 }]])
  expect(statements.mock.calls.length).toBeGreaterThan(1)
  statements.mockRestore()
})

it('A read returns only the fields that it names', async () => {
  const { exercises } = server.services.db
  const team = unique('team')
  const { _id } = await add(team, 'Remo', { tags: ['a'] })
  const part = { _id, tags: ['a'] }
  expect(await exercises.get(_id, ['tags', 'url'])).toEqual(part)
  expect(await exercises.findOne({ team }, ['tags'])).toEqual(part)
  expect(await exercises.find({ team }, ['tags'])).toEqual([part])
  expect(await exercises.get('nobody', ['tags'])).toBeUndefined()
})
