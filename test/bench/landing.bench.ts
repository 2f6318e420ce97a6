import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startDemo } from '@/server/demo/start'
import { startBrowser } from './browser'
import { tell } from './figures'

/** Measures a first visit to the public page of the demonstration, on a phone. */

const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
process.env.PORT = '0'
const { log } = console
console.log = () => {}
const server = await startDemo(folder, { page: 'build/page', throwaway: true })
console.log = log
const browser = await startBrowser(server)

const { time, kilobytes } = await browser.firstVisits('/vidal/landing', '.hero h1')
tell('script and style of a first visit to a landing page', kilobytes, ' kB')
tell('its headline stands after', time, ' ms')

await browser.close()
await server.close()
rmSync(folder, { recursive: true, force: true })
