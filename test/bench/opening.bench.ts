import { startLine } from '../line'
import { startBrowser, timeToShow } from './browser'
import { median, tell } from './figures'
import { startStudio } from './studio'

/**
 * Measures how soon today's workout shows at a repeated opening, for a client with two years of training, on good and
 * on bad connections.
 */

const { server, newClient, addTwoYears, close } = await startStudio({ idle: false })
const client = await newClient()
await addTwoYears(client.id)

const line = await startLine(Number(new URL(server.address).port))
const browser = await startBrowser({ address: `http://localhost:${line.port}` })
const page = await browser.newPage('phone', client)
const opening = () => timeToShow(page, '/dashboard-cliente', '.entry li')
await opening()
// The device stores the page's files only some time after the first screen.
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
