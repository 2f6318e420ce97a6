import { expect, test } from 'vitest'
import type { WorkoutItem } from '@/collections/workouts'
import { simple, superset } from '@/server/demo/training/items'
import { type Member, refused, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const { db, owner, stranger, newClient, insert } = await testTeam({}, unreliableServer)

const today = '2030-03-09T11:00:00.000Z'
const day = (number: number) => new Date(Date.UTC(2030, 2, 9 + number, 23)).toISOString()
const thrust = simple('Hip thrust', 2, '10', 60, 'Despacio')

const plan = (client: Member, number: number, exercises: WorkoutItem[], fields = {}) =>
  insert('calEvents', {
    clientId: client.id, type: 'workout', title: `Día ${number}`, date: day(number), completed: false,
    workout: { name: 'Pierna', description: '', exercises }, ...fields,
  })

test('The coming week is sent with whole workouts and their exercises, other days only as rows', async () => {
  const client = await newClient('Ana')
  const using = async (name: string, team = owner.id) =>
    [{ ...thrust, exerciseId: await insert('exercises', { name, team }) }]
  await plan(client, -1, await using('De ayer'))
  await plan(client, 0, [...await using('De hoy'), ...await using('Ajeno', stranger.id)])
  await plan(client, 1, [], { removed: true })
  await plan(client, 7, [])
  const later = await plan(client, 8, await using('De luego'))

  const events = () => client.cache.collection('calEvents').find()
    .map((event) => `${event.title}${event.type === 'workout' && event.workout.exercises ? ' entero' : ''}`).toSorted()
  const exercises = () => client.cache.collection('exercises').find().map(({ name }) => name).toSorted()

  await client.subscribe('calEvents', client.accountId, 1, today)
  await client.subscribe('exercisesClient', client.accountId, today)
  expect(events()).toEqual(['Día 0 entero', 'Día 7 entero', 'Día 8'])
  expect(exercises()).toEqual(['De hoy'])

  await owner.call('updateEventToClient', { date: day(2) }, later)
  await expect.poll(exercises).toEqual(['De hoy', 'De luego'])
  await client.subscribe('calEvents', client.accountId, -1, today)
  expect(events()).toEqual(['Día -1', 'Día 0 entero', 'Día 7 entero', 'Día 8 entero'])
})

test('A session dated yesterday is sent, too, since it may begin today in another time zone', async () => {
  const client = await newClient('Eva')
  for (const number of [-1, -5]) await plan(client, number, [], { type: 'liveSession' })
  await client.subscribe('calEvents', client.accountId, 1, today)
  expect(client.cache.collection('calEvents').find()).toMatchObject([{ title: 'Día -1' }])
})

test('The history of an exercise has the client\'s completed sets, in supersets too, the newest first', async () => {
  const [client, other] = [await newClient('Bea'), await newClient('Cris')]
  const done = { completed: true }
  const result = { sets: [{ reps: '10', weight: '60' }] }
  await plan(client, -5, [{ ...thrust, result }, { ...thrust, target: 'otra vez' }], done)
  await plan(client, -2, [superset(3, ['Plancha', '30 s', 0], ['Hip thrust', '8', 45])], done)
  await plan(client, -3, [superset(3, ['Plancha', '30 s', 0])], done)
  await plan(client, -1, [thrust])
  await plan(client, -4, [thrust], { ...done, removed: true })
  await plan(other, -1, [thrust], done)

  expect(await client.call('getExerciseHistory', thrust.exerciseId)).toMatchObject([
    { calEventTitle: 'Día -2', exerciseSets: 3, exerciseTarget: '8', exerciseRest: '45', exerciseResult: { sets: [] } },
    { calEventTitle: 'Día -5', exerciseSets: 2, exerciseNotes: 'Despacio', exerciseResult: result },
    { calEventTitle: 'Día -5', exerciseTarget: 'otra vez' },
  ])
})

test('Letters in a time or a distance are refused, but a comma and an empty field are stored as typed', async () => {
  const client = await newClient('Dani')
  const [workout, cardio] = [await plan(client, 0, []), await plan(client, 0, [], { type: 'cardio' })]
  const time = { hours: '', minutes: '45', seconds: '' }
  const run = (target: object) =>
    client.call('setResults', cardio, { target: { calories: '', time, ...target }, comments: '', rpe: '' })
  const payload = { details: '', distance: '', timeHour: 'dos', timeMinute: '', timeSecond: '', calories: '' }
  const activity = { type: 'registerActivity', clientId: client.id, title: 'Bici', date: today, payload } as const

  await expect(client.call('setWorkoutResults', workout, [], { comments: '', time: { ...time, hours: '1h' } }, []))
    .rejects.toMatchObject(refused('duración'))
  await expect(client.call('addEventToClient', activity)).rejects.toMatchObject(refused('duración'))
  await expect(run({ distance: '5 km' })).rejects.toMatchObject(refused('distancia'))
  expect(await db.calEvents.count({ clientId: client.id, completed: true })).toBe(0)

  await run({ distance: '5,2' })
  expect(await db.calEvents.get(cardio)).toMatchObject({ resultCardio: { target: { distance: '5,2', time } } })
})

test('A run that is saved late does not erase what another device has logged for it meanwhile', async () => {
  const client = await newClient('Sol')
  const cardio = await plan(client, 0, [], { type: 'cardio' })
  const time = { hours: '', minutes: '', seconds: '' }
  const begun = { target: { distance: '', calories: '', time }, comments: '' }
  const log = (target: object, words: object) =>
    client.call('setResults', cardio, { ...begun, ...words, target: { ...begun.target, ...target } }, begun)
  await log({ distance: '5', calories: '300' }, { comments: 'Viento', rpe: '9' })
  await log({ distance: '6' }, { rpe: '8' })
  expect(await db.calEvents.get(cardio)).toMatchObject({
    resultCardio: { target: { distance: '6', calories: '300', time }, comments: 'Viento', rpe: '8' },
  })
})
