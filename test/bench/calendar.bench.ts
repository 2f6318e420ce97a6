import { startBrowser, timeToShow } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/** Measures a client's calendar of two years in the trainer's browser. */

const { server, trainer, newClient, addHistory, close } = await startStudio()
const client = await newClient()
await addHistory(client.id, 750)

const browser = await startBrowser(server)
const visits: Awaited<ReturnType<typeof visit>>[] = []
for (let i = 0; i < 5; i++) visits.push(await visit())

tell('the page to a calendar of 750 events, with nothing cached', median(visits.map(({ shown }) => shown)), ' ms')
tell('of that, work of the page, however busy the machine', median(visits.map(({ work }) => work)), ' ms')
tell('all that the line brought for it', median(visits.map(({ bytes }) => bytes)) / 1000, ' kB')
tell('a month turned', median(visits.flatMap(({ turns }) => turns)), ' ms')
tell('calls for 12 months turned', Math.max(...visits.map(({ calls }) => calls)))

await browser.close()
await close()

async function visit() {
  const page = await browser.newPage('desk', trainer)
  let [bytes, calls] = [0, 0]
  page.on('websocket', (socket) => {
    socket.on('framereceived', ({ payload }) => (bytes += Buffer.byteLength(payload)))
    socket.on('framesent', ({ payload }) => (calls += Number(!String(payload).includes('"ping"'))))
  })
  const inspector = await page.context().newCDPSession(page)
  await inspector.send('Performance.enable', { timeDomain: 'threadTicks' })
  const shown = await timeToShow(page, `/clientes/${client.id}/planificacion`, '.calendar-entry')
  const { metrics } = await inspector.send('Performance.getMetrics')
  const work = 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value

  // Waits for the requests of the navigation bars, which are not counted.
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
