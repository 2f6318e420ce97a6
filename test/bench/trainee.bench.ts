import { catalogue } from '@/server/training/catalogue'
import { scriptAndStyle, startBrowser, timeToShow } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/** Measures the waits of a client with two years of daily training, in a cycle of four workouts of eight exercises. */

const { server, newClient, addTwoYears, close } = await startStudio({ idle: false })
const client = await newClient()
await addTwoYears(client.id)

await agenda()
await history()
await close()

async function agenda(): Promise<void> {
  const browser = await startBrowser(server)

  async function firstVisit(path: string) {
    const page = await browser.newPage('phone', client)
    let data = 0
    page.on('websocket', (socket) => socket.on('framereceived', ({ payload }) => (data += Buffer.byteLength(payload))))
    const time = await timeToShow(page, path, '.entry li')
    const files = await scriptAndStyle(page)
    await page.close()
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
  tell('its script and style, with what is fetched ahead', files.kilobytes, ' kB')
  console.log(`its files: ${files.names.map((name) => /([^/]+)-[\w-]{8}\.js$/.exec(name)?.[1]).filter(Boolean).join(' ')}`)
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
