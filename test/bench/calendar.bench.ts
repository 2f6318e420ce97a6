import { rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { loggedWorkout } from '@/server/demo/planning/results'
import { simple } from '@/server/demo/training/items'
import { catalogue } from '@/server/training/catalogue'
import { findChromium } from '../programs'
import { memberPassword, startTestServer, testMember } from '../server/support'
import { appearance, median, tell } from './figures'

/** A client's calendar of two years, as his trainer's browser gets it. */

const server = await startTestServer({ page: 'build/page' }, { DATABASE_URL: '' })
const { db } = server.services
const trainer = await testMember(server, 'professional', 'Laura')
const client = await testMember(server, 'client', 'Marta', { subscriptionData: { professionalId: trainer.id } })

const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
const workout = await db.workouts.insert({
  name: 'Pierna y glúteo', description: '', ownerName: 'Laura', team: trainer.id, public: false, removed: false,
  exercises: catalogue.slice(0, 16).map(({ name, description }) => simple(name, 4, '10 reps', 60, description)),
  createdAt: ago(0), updatedAt: ago(0),
})
for (let days = 0; days < 750; days++) {
  await db.calEvents.insert({
    clientId: client.id, type: 'workout', title: workout.name, workout: loggedWorkout(workout, days % 100),
    date: ago(days), completed: true, commented: true, removed: false, createdAt: ago(days),
  })
}

const browser = await chromium.launch({ executablePath: findChromium() })
const login = JSON.stringify(await trainer.signIn(trainer.email, memberPassword))
const visits: Awaited<ReturnType<typeof visit>>[] = []
for (let i = 0; i < 5; i++) visits.push(await visit())

tell('the page to a calendar of 750 events, with nothing cached', median(visits.map(({ shown }) => shown)), ' ms')
tell('of that, work of the page, however busy the machine', median(visits.map(({ work }) => work)), ' ms')
tell('all that the line brought for it', median(visits.map(({ bytes }) => bytes)) / 1000, ' kB')
tell('a month turned', median(visits.flatMap(({ turns }) => turns)), ' ms')
tell('calls for 12 months turned', Math.max(...visits.map(({ calls }) => calls)))

await browser.close()
trainer.close()
client.close()
await server.close()
rmSync(server.folder, { recursive: true, force: true })

async function visit() {
  const origins = [{ origin: server.address, localStorage: [{ name: 'korvana-login', value: login }] }]
  const page = await browser.newPage({ viewport: { width: 1280, height: 900 }, storageState: { cookies: [], origins } })
  let [bytes, calls] = [0, 0]
  page.on('websocket', (socket) => {
    socket.on('framereceived', ({ payload }) => (bytes += Buffer.byteLength(payload)))
    socket.on('framesent', ({ payload }) => (calls += Number(!String(payload).includes('"ping"'))))
  })
  const inspector = await page.context().newCDPSession(page)
  await inspector.send('Performance.enable', { timeDomain: 'threadTicks' })
  await page.goto(`${server.address}/clientes/${client.id}/planificacion`, { waitUntil: 'commit' })
  const shown = await appearance(page, '.calendar-entry')
  const { metrics } = await inspector.send('Performance.getMetrics')
  const work = 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value

  // What the bars ask for is not the calendar's.
  await page.waitForTimeout(500)
  calls = 0
  const turns: number[] = []
  for (let month = 0; month < 12; month++) {
    turns.push(await page.getByLabel('Mes anterior').evaluate(async (button: HTMLElement) => {
      const start = performance.now()
      button.click()
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      return performance.now() - start
    }))
  }
  await page.close()
  return { shown, work, bytes, calls, turns }
}
