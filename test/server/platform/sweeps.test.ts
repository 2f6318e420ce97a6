import { randomUUID } from 'node:crypto'
import { existsSync, utimesSync, writeFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { jobs } from '@/server/declarations'
import type { ServerCollection } from '@/server/platform/database/documents/types'
import { newId } from '@/server/platform/database/store'
import { pathOf } from '@/server/platform/files/folder'
import { longAgo, testTeam } from '../team'

const { server: { services }, db, owner, client, insert } = await testTeam()
const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 3_600_000)

it('Files that no record names are deleted, unless a device may still send a record that does', async () => {
  function store(days: number, collection?: 'Images' | 'VoiceNotes', _id = newId()): string {
    writeFileSync(pathOf(services, _id), 'bytes')
    utimesSync(pathOf(services, _id), daysAgo(days), daysAgo(days))
    if (collection) void records.push(insert(collection, { _id, meta: { createdAt: daysAgo(days).toISOString() } }))
    return _id
  }
  const records: Promise<string>[] = []
  const named = Array.from({ length: 5 }, () => store(100, 'Images'))
  const [face, side, planned, shown, late] = named as [string, string, string, string, string]
  const note = store(100, 'VoiceNotes')
  const copyOf = (id: string) => store(100, undefined, `${id}.small`)
  const [ofAnotherDatabase, leftByCrash] = [store(100), store(1)]
  await db.formerFiles.insertMissing([face, leftByCrash].map((_id) => ({ _id })))
  const kept = [...named, note, store(80, 'Images'), copyOf(face), ofAnotherDatabase]
  const draft = store(0, undefined, `${side}.draft.${randomUUID()}`)
  const gone = [store(100, 'Images'), store(100, 'VoiceNotes'), leftByCrash, copyOf(leftByCrash), draft]
  await Promise.all(records)

  const naming: [ServerCollection, object][] = [
    ['recipes', { images: [face] }],
    ['calEvents', { clientId: client.id, photo: { side } }],
    ['programs', { weeks: [{ workout: { exercises: [{ images_provisional: [planned] }] } }] }],
    ['Images', { _id: late, standIn: shown }],
    ['messages', { type: 'audio', content: note }],
  ]
  await db.Images.remove(late)
  for (const [collection, document] of naming) await insert(collection, document)

  await jobs.sweepFiles.run(services, new Date())
  const left = (ids: string[]) => ids.filter((id) => existsSync(pathOf(services, id)))
  expect([left(kept), left(gone)]).toEqual([kept, []])
  expect(await db.Images.count({})).toBe(6)
})

it('The feed of activities keeps only the entries that it still shows', async () => {
  const entry = { clientId: client.id, professionalId: owner.id, type: 'cardio', text: '' } as const
  const entries = (days: number, count: number) => db.recentTasks.insertMissing(
    Array.from({ length: count }, () => ({ ...entry, _id: newId(), date: daysAgo(days).toISOString() })))
  await entries(32, 100)
  await entries(29, 40)
  await jobs.sweepFeed.run(services, new Date())
  expect(await db.recentTasks.count({})).toBe(40)
})

it('Unfinished accounts, invitations and leads are deleted after a year', async () => {
  const [old, young] = [366, 364].map((days) => ({ createdAt: daysAgo(days).toISOString() }))
  const people: [collection: 'accounts' | 'guests' | 'leads', person: object, stays: number][] = [
    ['accounts', { ...old, roles: [] }, 0],
    ['accounts', { ...old, roles: [], isPaying: true }, 1],
    ['accounts', { ...old, roles: ['client'] }, 1],
    ['accounts', { ...young, roles: [] }, 1],
    ['guests', { ...old }, 0],
    ['guests', { ...old, enrolledAt: longAgo }, 1],
    ['guests', { ...young }, 1],
    ['leads', { ...old }, 0],
    ['leads', { ...young }, 1],
  ]
  const ids = await Promise.all(people.map(([collection, person]) =>
    insert(collection, { emailKey: newId(), ...person })))
  await jobs.forgetStrangers.run(services, new Date())
  const left = await Promise.all(people.map(([collection], index) => db[collection].count({ _id: ids[index]! })))
  expect(left).toEqual(people.map(([, , stays]) => stays))
})
