import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { startDemo } from '@/server/demo/start'
import { findChromium } from '../programs'
import { appearance, median, tell } from './figures'

/** A stranger's first visit to the landing page of the demonstration, on a phone. */

const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
process.env.PORT = '0'
const { log } = console
console.log = () => {}
const server = await startDemo(folder, { page: 'build/page', throwaway: true })
console.log = log
const browser = await chromium.launch({ executablePath: findChromium() })

const times: number[] = []
let bytes = 0
for (let visit = 0; visit < 5; visit++) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  await page.route('https://**', (route) => route.abort())
  await page.goto(`${server.address}/vidal/landing`, { waitUntil: 'commit' })
  times.push(await appearance(page, '.hero h1'))
  await page.waitForLoadState('networkidle')
  bytes = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => /\.(js|css)$/.test(name))
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0))
  await page.close()
}
tell('script and style of a first visit to a landing page', bytes / 1000, ' kB')
tell('its headline stands after', median(times), ' ms')

await browser.close()
await server.close()
rmSync(folder, { recursive: true, force: true })
