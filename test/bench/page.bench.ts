import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findChromium } from '../programs'
import { runPostgres } from '../server/postgres'
import { appearance, median, tell } from './figures'

/** What the built page and its server cost on this machine. */

const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
const postgres = await runPostgres()
const server = spawn(process.execPath, ['build/server/main.js'], {
  env: { ...process.env, PORT: '0', DATA_DIR: folder, DATABASE_URL: postgres.address },
  stdio: ['ignore', 'pipe', 'inherit'],
})
const [printed] = (await once(server.stdout, 'data')) as [Buffer]
const address = /Korvana: (\S+)/.exec(printed.toString())?.[1] ?? ''
const browser = await chromium.launch({ executablePath: findChromium() })

try {
  await firstVisit()
  await idleMemory()
} finally {
  await browser.close()
  server.kill()
  await once(server, 'exit')
  await postgres.end()
  rmSync(folder, { recursive: true, force: true })
}

async function firstVisit(): Promise<void> {
  const times: number[] = []
  let bytes = 0
  for (let i = 0; i < 5; i++) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
    const page = await context.newPage()
    await page.goto(`${address}/login`, { waitUntil: 'commit' })
    times.push(await appearance(page, 'input[type=password]'))
    await page.waitForLoadState('networkidle')
    bytes = await page.evaluate(() =>
      (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
        .filter(({ name }) => /\.(js|css)$/.test(name))
        .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0))
    await context.close()
  }
  tell('script and style of a first visit to the login page', bytes / 1000, ' kB')
  tell('ready to type there after', median(times), ' ms')
}

async function idleMemory(): Promise<void> {
  await pause(3000)
  const resident = /VmRSS:\s+(\d+) kB/.exec(readFileSync(`/proc/${server.pid}/status`, 'utf8'))?.[1]
  tell('memory of an idle server on PostgreSQL', Number(resident) / 1024, ' MB')
}
