import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { midnight } from '@/server/demo/days'
import { loggedWorkout } from '@/server/demo/planning/results'
import { simple } from '@/server/demo/training/items'
import { catalogue } from '@/server/training/catalogue'
import { findChromium } from '../programs'
import { memberPassword, startTestServer, testMember } from '../server/support'
import { appearance, median, tell } from './figures'

/** What a client waits for who has trained every day for two years, in a cycle of four workouts of eight exercises. */

const server = await startTestServer({ page: 'build/page', idle: false }, { DATABASE_URL: '' })
const { db } = server.services
const trainer = await testMember(server, 'professional', 'Laura')
const client = await testMember(server, 'client', 'Marta', { subscriptionData: { professionalId: trainer.id } })

const workouts = await Promise.all([0, 1, 2, 3].map((index) =>
  db.workouts.insert({
    name: `Día ${index + 1}`, description: '', ownerName: 'Laura', team: trainer.id, public: false, removed: false,
    createdAt: midnight(0), updatedAt: midnight(0),
    exercises: catalogue.slice(8 * index, 8 * index + 8).map(({ name }) => simple(name, 4, '10 reps', 60, 'Despacio.')),
  })))

for (let day = -750; day < 84; day++) {
  const workout = workouts[Math.abs(day) % 4]!
  await db.calEvents.insert({
    clientId: client.id, type: 'workout', title: workout.name, date: midnight(day), completed: day < 0, removed: false,
    workout: day < 0 ? loggedWorkout(workout, -day % 100) : workout, createdAt: midnight(day),
  })
}

await agenda()
await history()
trainer.close()
client.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })

async function agenda(): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const login = await client.signIn(client.email, memberPassword)
  const localStorage = [{ name: 'korvana-login', value: JSON.stringify(login) }]
  const storageState = { cookies: [], origins: [{ origin: server.address, localStorage }] }

  async function firstVisit(path: string) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, storageState })
    const page = await context.newPage()
    let data = 0
    page.on('websocket', (socket) => socket.on('framereceived', ({ payload }) => (data += Buffer.byteLength(payload))))
    await page.goto(server.address + path, { waitUntil: 'commit' })
    const time = await appearance(page, '.entry li')
    await page.waitForLoadState('networkidle')
    const files = await page.evaluate(() =>
      (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
        .filter(({ name }) => /\.(js|css)$/.test(name))
        .map(({ name, encodedBodySize }) => ({ name, size: encodedBodySize })))
    await context.close()
    return { time, data, files }
  }

  const visits = []
  for (let i = 0; i < 7; i++) visits.push(await firstVisit('/'))
  const { data, files } = visits[0]!
  const past = await firstVisit('/dashboard-cliente-pasado')
  await browser.close()

  const waits = visits.map(({ time }) => time)
  tell('the page to today\'s workout, with 750 events behind and 84 ahead', median(waits), ' ms')
  tell('its data', data / 1000, ' kB')
  tell('its script and style, with what is fetched ahead', files.reduce((sum, { size }) => sum + size, 0) / 1000, ' kB')
  console.log(`its files: ${files.map(({ name }) => /([^/]+)-[\w-]{8}\.js$/.exec(name)?.[1]).filter(Boolean).join(' ')}`)
  tell('the page to yesterday\'s workout', past.time, ' ms')
  tell('its data', past.data / 1000, ' kB')
}

async function history(): Promise<void> {
  const waits: number[] = []
  let entries = 0
  for (const { _id } of catalogue.slice(0, 9)) {
    const start = performance.now()
    entries = (await client.call('getExerciseHistory', _id)).length
    waits.push(performance.now() - start)
  }
  tell(`the history of an exercise that was done ${entries} times`, median(waits), ' ms')
}
