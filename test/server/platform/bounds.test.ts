import { expect, it } from 'vitest'
import { z } from 'zod'
import { eachGirth } from '@/both/evolution/metrics'
import type { ProgramTask } from '@/collections/programs'
import type { SimpleItem } from '@/collections/workouts'
import { id, map, optional, text } from '@/server/platform/arguments'
import { unbounded } from '../rights/shapes'
import { longAgo, refused, testTeam } from '../team'

const { server, db, owner, newClient } = await testTeam()

const times = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))

it.each<[string, z.ZodType, string[]]>([
  ['a list deep inside', optional(z.object({ a: z.union([z.literal(false), z.array(id)]) })), ['0.a']],
  ['a map', z.record(id, text()), ['0']],
  ['the keys of a map', map(z.string(), text(), 5), ['0.*']],
  ['a pattern without end', z.string().regex(/^\d+$/), ['0']],
  ['an object that keeps unknown fields', z.looseObject({}), ['0', '0.*']],
  ['anything', z.unknown(), ['0']],
])('An argument without a maximum size is found: %s', (_, shape, places) => {
  expect(unbounded([shape])).toEqual(places)
})

const stats = eachGirth('101.5')
const metrics = (count: number) => Object.fromEntries(times(count, (index) => [`metricOfTheClient${index}`, '72.5']))

it('A check can contain 200 metrics, and no more', async () => {
  const client = await newClient('Eva')
  const save = (count: number) => client.call('newBodyStats', client.id, false, { ...stats, metrics: metrics(count) })
  await save(200)
  await expect(save(201)).rejects.toMatchObject(refused('No podemos aceptarlo'))
})

it('A program with 52 full weeks can be saved', async () => {
  const item: SimpleItem = {
    type: 'simple', exerciseId: 'x'.repeat(18), name_provisional: 'Sentadilla búlgara con mancuernas', sets: 4,
    url_provisional: 'https://www.youtube.com/watch?v=xxxxxxxxxxx', images_provisional: false, rest: '90',
    target: '10-12 repeticiones, RIR 2', notes: 'Baja en tres segundos. '.repeat(5), status: 'pending',
  }
  const workout = { name: 'Pierna', description: 'Calienta bien. '.repeat(30), exercises: times(15, () => item) }
  const dayTasks: ProgramTask[] = [
    ...times(2, () => ({ id: 'a', title: 'Pierna', type: 'workout' as const, workout })),
    { id: 'b', title: 'Carrera', type: 'cardio', activity: 'Running', cardioText: '5 km suaves' },
  ]
  const weekDays = times(7, (day) => ({ dayNumber: day + 1, dayTasks }))
  const program = { weeks: times(52, (week) => ({ weekNumber: week + 1, weekDays })) }
  await owner.call('addProgramPrivate', { name: 'Un año', description: '', weeksCounter: 52, program })
  expect((await db.programs.findOne({ team: owner.id }))?.program.weeks).toHaveLength(52)
})

it('A client\'s record has room for ten years of checks, plans and forms, but also a maximum size', async () => {
  const { id: clientId } = await newClient('Eva', [], {
    evolution: { metrics: [], checks: times(520, () => ({ ...stats, metrics: metrics(10), date: longAgo })) },
    nutrition: { plan: times(120, () => ({ description: 'x'.repeat(15_000) })) },
  })
  const fillIn = (count: number, letters: number) => owner.call('sendCompletedFormFromPT', clientId, {
    name: 'Revisión', questions: times(count, () => ({ question: '¿Cómo te ha ido?', answer: 'x'.repeat(letters) })),
  })
  await fillIn(480, 1500)
  await expect(fillIn(20, 100_000)).rejects.toMatchObject(refused('Esta ficha está llena'))

  // A record that is completely full can still be archived, and emptied.
  const room = 4 * 1024 * 1024 - Buffer.byteLength(JSON.stringify(await db.clients.get(clientId)))
  await db.clients.update(clientId, ({ personalData }) => void (personalData.name += 'x'.repeat(room)))
  await expect(fillIn(1, 200)).rejects.toMatchObject(refused('Esta ficha está llena'))
  await owner.call('archiveClient', clientId)
  await owner.call('removeCheckForClient', clientId, longAgo)
  await fillIn(1, 200)
})

it('The size of a record includes its history, even if a change has not read it', async () => {
  const checks = [{ ...stats, metrics: {}, date: longAgo, notes: 'x'.repeat(3_000_000) }]
  const { id: clientId } = await newClient('Eva', [], { evolution: { metrics: [], checks } })
  await db.clients.update(clientId, (client) => void (client.tags = ['Pilates']))
  server.services.changes.histories.forget(clientId)
  const grow = db.clients.update(clientId, ({ personalData }) => void (personalData.notes = 'x'.repeat(1_500_000)))
  await expect(grow).rejects.toMatchObject(refused('Esta ficha está llena'))
})

it('A new document that is too large is refused', async () => {
  const lead = { email: '', name: 'x'.repeat(3_000_000), surname: '', professionalId: owner.id, createdAt: longAgo }
  await expect(db.leads.insert(lead)).rejects.toMatchObject(refused('demasiado grande'))
})
