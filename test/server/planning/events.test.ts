import { expect, it, vi } from 'vitest'
import { not } from '@/both/platform/selector'
import type { ItemStatus, WorkoutItem } from '@/collections/workouts'
import { longAgo, type Member, refused, testTeam } from '../team'
import { unreliableServer } from '../unreliableServer'

const { server, db, owner, collaborator, newClient, absentClient, insert } = await testTeam({}, unreliableServer)

const daysOn = (days: number) => new Date(Date.now() + days * 86_400_000 - 60_000).toISOString()
const eventsOf = (clientId: string) => db.calEvents.sorted({ clientId, removed: not(true) }, 'date', 1000)

const item = (status: ItemStatus): WorkoutItem => ({
  type: 'simple', exerciseId: 'e', name_provisional: 'Plancha', url_provisional: false, images_provisional: false,
  sets: 3, target: '', rest: '30', status,
})
const workout = (name: string) => ({ name, description: '', exercises: [item('pending')] })
const time = { hours: '', minutes: '40', seconds: '' }

const plan = (clientId: string, date = daysOn(0), furtherDays: string[] = []) =>
  owner.call('addEventToClient', { clientId, type: 'workout', title: 'A', workout: workout('A'), date }, furtherDays)

const finish = (client: Member, eventId: string, comments = '', photos: string[] = []) =>
  client.call('setWorkoutResults', eventId, [item('completed')], { comments, time, rpe: '7' }, photos)

it('A new task is pending on each of its days, marks the client\'s agenda and counts for compliance', async () => {
  const clientId = await absentClient('Eva')
  const claimed = { clientId, type: 'bodyStats' as const, title: 'M', completed: true, professionalId: 'otro' }
  await owner.call('addEventToClient', { ...claimed, date: daysOn(0) }, [daysOn(7), daysOn(14)])
  const pending = { completed: false, removed: false, professionalId: owner.accountId }
  expect(await eventsOf(clientId)).toMatchObject([pending, pending, pending])
  expect(await db.clients.get(clientId))
    .toMatchObject({ notifications: { task: true }, subscriptionData: { compliance: { day: 0 } } })

  const tooMany = Array.from({ length: 365 }, (_, day) => daysOn(day + 1))
  await expect(plan(clientId, daysOn(0), tooMany)).rejects.toMatchObject(refused('52 semanas'))
})

it('A client can add and remove his own activities, but no tasks of his trainer', async () => {
  const client = await newClient('Eva')
  const common = { clientId: client.id, title: 'Bici', date: longAgo }
  const payload = { details: '', distance: '', timeHour: '', timeMinute: '', timeSecond: '', calories: '' }
  const activity = { ...common, type: 'registerActivity' as const, payload }
  const activityId = await client.call('addEventToClient', activity)
  expect(await db.calEvents.get(activityId)).toMatchObject({ completed: true, professionalId: owner.id })
  await client.call('removeEventToClient', activityId)
  // Repeated from another device, which did not know yet that it was removed.
  await client.call('removeEventToClient', activityId)
  expect(await eventsOf(client.id)).toEqual([])

  const noRight = refused('No tienes permiso')
  await expect(client.call('addEventToClient', { ...common, type: 'bodyStats' })).rejects.toMatchObject(noRight)
  await expect(client.call('removeEventToClient', await plan(client.id))).rejects.toMatchObject(noRight)
  await expect(owner.call('addEventToClient', activity)).rejects.toMatchObject(noRight)
})

it('A workout can be logged even if one of its pictures has been removed from the catalogue', async () => {
  const client = await newClient('Eva')
  const former = await insert('Images', { meta: { type: 'exercisePhoto' } })
  const exercises = [{ ...item('completed'), images_provisional: [former] }]
  const log = (eventId: string) => client.call('setWorkoutResults', eventId, exercises, { comments: '', time }, [])
  const planned = { clientId: client.id, type: 'workout', date: longAgo, workout: { ...workout('A'), exercises } }
  const eventId = await insert('calEvents', { ...planned, title: 'A' })
  await log(eventId)
  expect(await db.calEvents.get(eventId)).toMatchObject({ completed: true })
  await expect(log(await plan(client.id))).rejects.toMatchObject(refused('No encontramos la imagen'))
})

it('A result completes the workout and appears once in the feed, and a correction keeps the photo', async () => {
  const client = await newClient('Eva')
  const eventId = await plan(client.id)
  const photo = await insert('Images', { meta: { type: 'resultWorkoutPhoto', clientId: client.id } })
  await finish(client, eventId, '', [photo])
  await client.call('setWorkoutResults', eventId, [item('missed')], { comments: 'Duro', time }, [])

  expect(await db.calEvents.get(eventId)).toMatchObject({
    completed: true,
    workout: { exercises: [item('missed')], images: [photo], resultGeneral: { comments: 'Duro', compliance: 0 } },
  })
  expect((await db.clients.get(client.id))?.subscriptionData.compliance)
    .toMatchObject({ day: 100, lastCalEventCompleted: expect.any(String) })
  expect(await db.recentTasks.find({ clientId: client.id })).toMatchObject([{ type: 'workout', text: 'A' }])

  const cardio = { target: { calories: '', time }, comments: '' }
  await expect(client.call('setResults', eventId, cardio)).rejects.toMatchObject(refused('no corresponde'))
  await owner.call('removeEventsToClient', [eventId], { keepCompleted: false })
  await expect(finish(client, eventId)).rejects.toMatchObject(refused('ya no existe'))
})

it('A client\'s results are merged into the workout as his trainer has changed it meanwhile', async () => {
  const client = await newClient('Eva')
  const rest: WorkoutItem = { type: 'rest', exerciseId: 'rest1', rest: '30', status: 'pending' }
  const named = (exerciseId: string, target: string, status: ItemStatus = 'pending') =>
    ({ ...item(status), exerciseId, target }) as const
  const result = { sets: [{ reps: '8', weight: '60' }] }
  const eventId = await plan(client.id)
  const rewrite = (...exercises: WorkoutItem[]) =>
    owner.call('updateEventToClient', { workout: { ...workout('A'), exercises } }, eventId)
  await rewrite(named('squat', '100 kg'), named('jump', ''), named('plank', ''))
  const begun = [
    { ...named('squat', '100 kg'), result }, { ...named('jump', ''), result }, named('plank', '', 'missed'),
  ]

  await rewrite(rest, named('plank', '30 s'), named('squat', '60 kg'), named('row', ''))
  await client.call('setWorkoutResults', eventId, begun, { comments: '', time }, [])
  expect(await db.calEvents.get(eventId)).toMatchObject({
    workout: {
      exercises: [
        rest, named('plank', '30 s', 'missed'), { ...named('squat', '60 kg'), result }, named('row', ''),
        { ...named('jump', '', 'completed'), result },
      ],
      resultGeneral: { compliance: 25 },
    },
  })
})

it('A workout that is moved to the future while it is being done keeps its day, but follows other moves', async () => {
  const client = await newClient('Eva')
  for (const [begun, moved, isDoneAt] of [[0, 5, 'begun'], [-3, 0, 'moved'], [1, -1, 'moved']] as const) {
    const eventId = await plan(client.id, daysOn(begun))
    const { date } = (await db.calEvents.get(eventId))!
    const days = { begun: date, moved: daysOn(moved) }
    await owner.call('updateEventToClient', { date: days.moved }, eventId)
    const known = { exercises: [item('pending')], resultGeneral: { comments: '', time }, date }
    await client.call('setWorkoutResults', eventId, [item('completed')], { comments: '', time }, [], known)
    expect(await db.calEvents.get(eventId)).toMatchObject({ completed: true, date: days[isDoneAt] })
  }
})

it('Editing or removing pending tasks does not touch those that the client has completed meanwhile', async () => {
  const client = await newClient('Eva')
  await plan(client.id, daysOn(0), [daysOn(1), daysOn(2)])
  const [first = '', done = '', last = ''] = (await eventsOf(client.id)).map(({ _id }) => _id)
  await finish(client, done)
  const logged = await db.calEvents.get(done)

  await owner.call('updateEventToClient', { workout: workout('B') }, first, [done, last])
  expect((await eventsOf(client.id)).map(({ title }) => title)).toEqual(['B', 'A', 'B'])
  for (const change of [{ workout: workout('C') }, { date: longAgo }]) {
    await expect(owner.call('updateEventToClient', change, done)).rejects.toMatchObject(refused('ya ha completado'))
  }
  await expect(owner.call('removeEventToClient', done)).rejects.toMatchObject(refused('ya ha completado'))
  expect(await owner.call('removeEventsToClient', [first, done, last], { keepCompleted: true })).toBe(2)
  expect(await eventsOf(client.id)).toEqual([logged])
  expect(await owner.call('removeEventsToClient', [first, done], { keepCompleted: false })).toBe(1)
})

it('The calendar gets only the fields that it shows, and all of an event when that is opened', async () => {
  const client = await newClient('Eva', [collaborator])
  const eventId = await plan(client.id)
  const seen = () => collaborator.cache.collection('calEvents').get(eventId)
  await collaborator.subscribe('allCalEventsPerClient', client.id)
  expect(Object.keys(seen() ?? {}).sort().join(' ')).toBe('_id clientId completed createdAt date payload title type')

  const photo = await insert('Images', { meta: { type: 'resultWorkoutPhoto', clientId: client.id } })
  await finish(client, eventId, 'Bien')
  await expect.poll(seen).toMatchObject({ completed: true, commented: true })
  expect(seen()).not.toHaveProperty('workout')
  await collaborator.subscribe('getCalWorkout', eventId)
  expect(seen()).toHaveProperty('workout.exercises', [item('completed')])
  await finish(client, eventId, '', [photo])
  await expect.poll(seen).toHaveProperty('commented', false)
  await expect.poll(() => collaborator.cache.collection('Images').get(photo)).toBeDefined()

  await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.collaboratorId = []))
  await expect.poll(seen).toBeUndefined()
})

const session = (joinURL = '') => ({
  id: 's', type: 'liveSession', title: 'Cita',
  session: { title: 'Cita', details: '', date: '18:30', duration: 45, sessionType: 'online', joinURL },
})
const program = (...days: [dayNumber: number, task: object][]) =>
  insert('programs', {
    team: owner.id,
    program: { weeks: [{ weekDays: days.map(([dayNumber, task]) => ({ dayNumber, dayTasks: [task] })) }] },
  })
const stats = { id: 'm', type: 'bodyStats', title: 'Métricas' }

it('A program is planned by local days, even if the clocks change, and the client gets one mail', async () => {
  const client = await newClient('Eva')
  const mails = vi.spyOn(server.services.mail, 'send')
  const programId = await program([1, stats], [3, session()], [4, session()])
  // The clocks of New York go forward on the second of these days.
  expect(await owner.call('assignProgram', programId, client.id, '2037-03-07', 'America/New_York')).toBe(3)
  expect(await eventsOf(client.id)).toMatchObject([
    { date: '2037-03-07T05:00:00.000Z', title: 'Métricas', programOrigin: programId },
    { date: '2037-03-09T04:00:00.000Z', payload: { date: '2037-03-09T22:30:00.000Z' } },
    { date: '2037-03-10T04:00:00.000Z' },
  ])
  const text = expect.stringContaining('Cita (online): lunes, 9 de marzo, 18:30')
  await expect.poll(() => mails.mock.calls).toMatchObject([[{ to: client.email, text }]])
})

it("The tasks of a program's day keep their order, whichever the client does first", async () => {
  const clientId = await absentClient('Eva')
  const titles = ['Calentar', 'Fuerza', 'Core', 'Correr', 'Estirar']
  const programId = await program(...titles.map((title): [number, object] => [1, { ...stats, title }]))
  await owner.call('assignProgram', programId, clientId, '2037-03-07', 'UTC')
  const events = (await db.calEvents.find({ clientId })).sort((one, other) => (one._id < other._id ? -1 : 1))
  expect(events.map(({ title }) => title)).toEqual(titles)
  expect(new Set(events.map(({ createdAt }) => createdAt)).size).toBe(1)
})

it('A program that is empty, too long, in an impossible year or partly refused leaves nothing behind', async () => {
  const clientId = await absentClient('Eva')
  const assign = (programId: string, first = '2037-03-07') =>
    owner.call('assignProgram', programId, clientId, first, 'UTC')
  for (const first of ['0090-03-07', '9999-12-31']) {
    await expect(assign(await program([2, stats]), first)).rejects.toMatchObject(refused('otra fecha'))
  }
  await expect(assign(await program())).rejects.toMatchObject(refused('no tiene tareas'))
  const endless = Array.from({ length: 4001 }, (): [number, object] => [1, stats])
  await expect(assign(await program(...endless))).rejects.toMatchObject(refused('demasiadas tareas'))
  await expect(assign(await program([1, stats], [2, session('javascript:alert(1)')])))
    .rejects.toMatchObject(refused('http://'))
  expect(await eventsOf(clientId)).toEqual([])
})
