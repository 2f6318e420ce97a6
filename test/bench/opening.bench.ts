import { startLine } from '../line'
import { startBrowser, timeToShow } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/**
 * From a further opening to today's workout, of a client with two years behind her: on a good connection and on bad
 * ones.
 */

const { server, newClient, addTwoYears, close } = await startStudio({ idle: false })
const client = await newClient()
await addTwoYears(client.id)

const line = await startLine(Number(new URL(server.address).port))
const browser = await startBrowser({ address: `http://localhost:${line.port}` })
const page = await browser.newPage('phone', client)
const opening = () => timeToShow(page, '/dashboard-cliente', '.entry li')
await opening()
// The device keeps the page's files a moment after the first screen.
await page.waitForTimeout(10_000)

const times = async () => median([await opening(), await opening(), await opening(), await opening(), await opening()])
tell('opening again to today\'s workout', await times(), ' ms')
line.slow(400, 50_000)
tell('the same at 400 kbit/s with 400 ms', await times(), ' ms')
line.fast()
line.cut()
tell('the same offline', await times(), ' ms')

await browser.close()
await close()
