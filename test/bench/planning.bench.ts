import { loggedWorkout } from '@/server/demo/planning/results'
import { simple } from '@/server/demo/training/items'
import { catalogue } from '@/server/training/catalogue'
import { startTestServer, testMember } from '../server/support'
import { median, tell } from './figures'

/** What a trainer waits for on the server: a calendar of two years, a whole program, a search among many exercises. */

const server = await startTestServer({}, { DATABASE_URL: '' })
const { db } = server.services
const trainer = await testMember(server, 'professional', 'Laura')
const client = await testMember(server, 'client', 'Marta', { subscriptionData: { professionalId: trainer.id } })

const dayAt = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
const own = {
  ownerName: 'Laura', team: trainer.id, public: false, removed: false, createdAt: dayAt(0), updatedAt: dayAt(0),
}
const exercises = catalogue.slice(0, 16).map(({ name, description }) => simple(name, 4, '10 reps', 60, description))
const workout = await db.workouts.insert({ ...own, name: 'Pierna y glúteo', description: '', exercises })

await calendar()
await program()
await search()
trainer.close()
client.close()
await server.close()

async function timed<R>(name: string, work: () => Promise<R>): Promise<R> {
  const start = performance.now()
  const result = await work()
  tell(name, performance.now() - start, ' ms')
  return result
}

async function calendar(): Promise<void> {
  for (let daysAgo = 1; daysAgo <= 750; daysAgo++) {
    await db.calEvents.insert({
      clientId: client.id, type: 'workout', title: workout.name, workout: loggedWorkout(workout, daysAgo % 100),
      date: dayAt(-daysAgo), completed: true, commented: true, removed: false, createdAt: dayAt(-daysAgo),
    })
  }
  let bytes = 0
  trainer.sockets().at(-1)?.on('message', (data: Buffer) => (bytes += data.length))
  await timed('calendar of 750 events', () => trainer.subscribe('allCalEventsPerClient', client.id))
  tell('its events', bytes / 1000, ' kB')
}

async function program(): Promise<void> {
  const dayTasks = [
    { id: 'a', type: 'workout' as const, title: workout.name, workout },
    { id: 'b', type: 'cardio' as const, title: 'Correr', activity: 'Running' as const, cardioText: '5 km' },
  ]
  const weeks = Array.from({ length: 12 }, (_, week) => ({
    weekNumber: week + 1,
    weekDays: Array.from({ length: 7 }, (__, day) => ({ dayNumber: 7 * week + day + 1, dayTasks })),
  }))
  const written = { name: 'Doce', description: '', weeksCounter: 12, program: { weeks } }
  const { _id } = await db.programs.insert({ ...own, ...written })
  await timed('12 weeks of 2 tasks a day assigned', () =>
    trainer.call('assignProgram', _id, client.id, dayAt(1).slice(0, 10), 'Europe/Madrid'))
  const ids = trainer.cache.collection('calEvents').find(({ completed }) => !completed).map((event) => event._id)
  await timed(`those ${ids.length} removed`, () => trainer.call('removeEventsToClient', ids, { keepCompleted: true }))
}

async function search(): Promise<void> {
  for (let index = 0; index < 2000; index++) {
    const { name, tags, description } = catalogue[index % catalogue.length]!
    await db.exercises.insert({ ...own, name: `${name} ${index}`, tags, description, url: false, images: false })
  }
  const waits: number[] = []
  for (const typed of ['s', 'se', 'sen', 'sent', 'senta', 'sentad', 'sentadi']) {
    const start = performance.now()
    const close = await trainer.subscribe('allExercises', 24, typed, true, [], 'or')
    waits.push(performance.now() - start)
    close()
  }
  tell('a key among 2,000 exercises', median(waits), ' ms')
}
