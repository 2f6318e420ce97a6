import { expect, it, vi } from 'vitest'
import { containing } from '@/both/platform/selector'
import { simple } from '@/server/demo/training/items'
import { longWork } from '@/server/platform/outbox'
import { refused, testTeam } from '../team'

/** Tests plans and removals of hundreds of events at once. */
const { server, db, owner, newClient, absentClient, settled } = await testTeam()

// Sends no mails, since these clients have no addresses.
vi.spyOn(server.services.mail, 'send').mockResolvedValue()

const day = (number: number) => new Date(Date.UTC(2030, 0, 1 + number, 23)).toISOString()
const days = (count: number) => Array.from({ length: count }, (_, number) => day(number))
const eventsOf = (clientId: string) => db.calEvents.find({ clientId, removed: false }, [])

const planClass = (clientIds: string[], count: number, details = '') =>
  owner.call(
    'createMeeting', 'public', day(0), 'Clase', details, day(0), 60, 'Europe/Madrid', clientIds, '', 'online', 'live',
    false, 0, days(count).slice(1).map((date) => ({ day: date, date })),
  )

const newClients = (count: number) => Promise.all(Array.from({ length: count }, () => absentClient('Bea')))

/** Returns how often somebody else can save something small while `work` runs. */
async function savesDuring(work: () => Promise<unknown>): Promise<number> {
  const state = { isOver: false, saves: 0 }
  const working = work().finally(() => (state.isOver = true))
  for (; !state.isOver; state.saves++) {
    await db.leads.insert({ email: '', name: '', surname: '', professionalId: '', createdAt: '' })
  }
  await working
  return state.saves
}

it('Others can save while a daily class for many is planned, and while one client is taken out of it', async () => {
  const clients = await newClients(40)
  const [leaving = '', staying = ''] = clients
  expect(await savesDuring(() => planClass(clients, 50))).toBeGreaterThan(10)
  await settled()
  const his = await eventsOf(leaving)
  expect(his).toHaveLength(50)
  const leave = () => owner.call('removeEventsToClient', his.map(({ _id }) => _id), { keepCompleted: true })
  expect(await savesDuring(leave)).toBeGreaterThan(10)
  expect([(await eventsOf(leaving)).length, (await eventsOf(staying)).length]).toEqual([0, 50])
})

it('Others can save while a workout is planned for each day of a year, and while all of them are changed', async () => {
  const clientId = await absentClient('Eva')
  const exercise = { ...simple('Plancha', 3, '', 0, 'x'.repeat(2000)), exerciseId: 'x' }
  const workout = (name: string) => ({ name, description: '', exercises: Array.from({ length: 5 }, () => exercise) })
  const task = { clientId, type: 'workout' as const, title: 'A', date: day(0), workout: workout('A') }
  const plan = () => owner.call('addEventToClient', task, days(365))
  expect(await savesDuring(plan)).toBeGreaterThan(10)
  const [first = '', ...later] = (await eventsOf(clientId)).map(({ _id }) => _id)
  const change = () => owner.call('updateEventToClient', { workout: workout('B') }, first, later)
  expect(await savesDuring(change)).toBeGreaterThan(10)
  expect(await db.calEvents.count({ clientId, 'workout.name': 'B', 'title': 'B' })).toBe(365)
})

it('A workout can replace only workouts, even if a call names other tasks, too', async () => {
  const clientId = await absentClient('Eva')
  const workout = { name: 'A', description: '', exercises: [] }
  const first = await owner.call('addEventToClient', { clientId, type: 'workout', title: 'A', date: day(0), workout })
  await owner.call('addEventToClient', { clientId, type: 'bodyPhoto', title: 'Fotos', date: day(0) }, days(20))
  const photos = (await db.calEvents.find({ clientId, type: 'bodyPhoto' }, [])).map(({ _id }) => _id)
  await expect(owner.call('updateEventToClient', { workout }, first, photos)).rejects.toMatchObject(refused('no es un'))
  expect(await db.deliveries.count({})).toBe(0)
})

it('Postponed work that is refused for good is dropped, and does not delay that of others every minute', async () => {
  const clients = await newClients(101)
  const [full = ''] = clients
  const room = 4 * 1024 * 1024 - Buffer.byteLength(JSON.stringify(await db.clients.get(full)))
  await db.clients.update(full, ({ personalData }) => void (personalData.name += 'x'.repeat(room)))
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  await owner.call('addMultiTagsClient', ['x'.repeat(100), 'y'.repeat(100)], clients)
  expect(await db.deliveries.count({})).toBe(1)
  await longWork.jobs.finishDeliveries.run(server.services, new Date())
  logged.mockRestore()
  expect(await db.deliveries.count({})).toBe(0)
})

it('If planning a class was interrupted, it is completed later, for the clients who still take part', async () => {
  const clients = await newClients(40)
  const [leaving = '', staying = ''] = clients
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const breaking = vi.spyOn(Object.getPrototypeOf(db.deliveries), 'remove').mockRejectedValueOnce(new Error('Apagón'))
  await planClass(clients, 10)
  for (const spy of [logged, breaking]) spy.mockRestore()
  expect(await eventsOf(staying)).toHaveLength(5)

  const planned = await db.liveSessions.sorted({ participants: containing(leaving) }, 'date', 1)
  await db.liveSessions.update(planned[0]!._id, (session) => void session.participants.shift())
  await longWork.jobs.finishDeliveries.run(server.services, new Date())
  expect([(await eventsOf(leaving)).length, (await eventsOf(staying)).length]).toEqual([9, 10])
})

it('If changing or deleting a class was interrupted, it is completed later for all participants', async () => {
  const clients = await newClients(201)
  const sessionId = await planClass(clients, 1)
  const called = (title: string) => db.calEvents.count({ 'payload._id': sessionId, title, 'removed': false })
  const breakOff = async (change: () => Promise<unknown>) => {
    await settled()
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
    const breaking = vi.spyOn(Object.getPrototypeOf(db.deliveries), 'remove').mockRejectedValueOnce(new Error('Apagón'))
    await change()
    for (const spy of [logged, breaking]) spy.mockRestore()
  }
  const finish = () => longWork.jobs.finishDeliveries.run(server.services, new Date())

  await breakOff(() =>
    owner.call(
      'editMeeting', 'public', day(0), sessionId, 'Fuerza', '', day(0), 60, 'Europe/Madrid', clients, '', 'online',
      'live', false, 0,
    ))
  expect([await called('Fuerza'), await called('Clase')]).toEqual([1, 200])
  await finish()
  expect(await called('Fuerza')).toBe(201)

  await breakOff(() => owner.call('deleteMeeting', sessionId))
  expect(await called('Fuerza')).toBe(200)
  await finish()
  expect(await called('Fuerza')).toBe(0)
})

it('Plans so large that everybody would have to wait are refused, and leave nothing behind', async () => {
  const client = await newClient('Eva')
  const exercise = { ...simple('Plancha', 3, '', 0, 'x'.repeat(9000)), exerciseId: 'x' }
  const exercises = Array.from({ length: 20 }, () => exercise)
  const task = { clientId: client.id, type: 'workout' as const, title: 'A', date: day(0) }
  const workout = { name: 'A', description: '', exercises }
  await expect(owner.call('addEventToClient', { ...task, workout }, days(365)))
    .rejects.toMatchObject(refused('Es demasiado para guardarlo de una vez'))
  expect(await eventsOf(client.id)).toEqual([])

  await owner.call('addEventToClient', { ...task, workout: { ...workout, exercises: [] } }, days(365))
  const [first = '', ...later] = (await eventsOf(client.id)).map(({ _id }) => _id)
  await expect(owner.call('updateEventToClient', { workout }, first, later))
    .rejects.toMatchObject(refused('Es demasiado para guardarlo de una vez'))

  const clients = await newClients(110)
  await expect(planClass(clients, 365, 'x'.repeat(5000))).rejects.toMatchObject(refused('Son demasiadas sesiones'))
  expect(await db.liveSessions.count({ participants: containing(clients[0]!) })).toBe(0)
})

it('If the disk is full, the rest of a confirmed plan is stored once there is room again', async () => {
  const clientId = await absentClient('Eva')
  const { database } = server.services
  const { hold } = database
  const full = Object.assign(new Error('could not extend file'), { code: '53100', severity: 'ERROR' })
  let room = 1
  const holding = vi.spyOn(database, 'hold').mockImplementation(async () => {
    const held = await hold()
    const query: typeof held.query = (sql, values) =>
      (sql.includes('INSERT INTO "calEvents"') && room-- < 1 ? Promise.reject(full) : held.query(sql, values))
    return { ...held, query }
  })
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const finish = () => longWork.jobs.finishDeliveries.run(server.services, new Date())
  await owner.call('addEventToClient', { clientId, type: 'bodyPhoto', title: 'Fotos', date: day(0) }, days(31))
  logged.mockClear()
  await finish()
  expect(await eventsOf(clientId)).toHaveLength(1)
  // Only two lines are logged, since the log is on the same full disk.
  expect(logged.mock.calls).toHaveLength(2)
  holding.mockRestore()
  await finish()
  logged.mockRestore()
  expect(await eventsOf(clientId)).toHaveLength(31)
})
