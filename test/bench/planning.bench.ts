import { dayFromToday } from '@/server/demo/days'
import { median, tell, timeOf } from './figures'
import { startStudio } from './studio'

/** Measures what a trainer waits for on the server: a calendar of two years, a whole program, a search of exercises. */

const { db, trainer, authored, newClient, addExercises, addHistory, close } = await startStudio()
const client = await newClient()
const workout = await addHistory(client.id, 750)

await calendar()
await program()
await search()
await close()

async function timed(name: string, work: () => Promise<unknown>): Promise<void> {
  tell(name, await timeOf(work), ' ms')
}

async function calendar(): Promise<void> {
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
  const { _id } = await db.programs.insert({ ...authored, ...written })
  await timed('12 weeks of 2 tasks a day assigned', () =>
    trainer.call('assignProgram', _id, client.id, dayFromToday(1), 'Europe/Madrid'))
  const ids = trainer.cache.collection('calEvents').find(({ completed }) => !completed).map((event) => event._id)
  await timed(`those ${ids.length} removed`, () => trainer.call('removeEventsToClient', ids, { keepCompleted: true }))
}

async function search(): Promise<void> {
  await addExercises(2000)
  const waits: number[] = []
  for (const typed of ['s', 'se', 'sen', 'sent', 'senta', 'sentad', 'sentadi']) {
    waits.push(await timeOf(async () => (await trainer.subscribe('allExercises', 24, typed, true, [], 'or'))()))
  }
  tell('a key among 2,000 exercises', median(waits), ' ms')
}
