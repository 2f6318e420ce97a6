import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { runPostgres } from '../server/postgres'
import { startBrowser } from './browser'
import { tell } from './figures'

/** Measures a first visit to the built page, and the memory of its server. */

const folder = mkdtempSync(join(tmpdir(), 'korvana-bench-'))
const postgres = await runPostgres()
const server = spawn(process.execPath, ['build/server/main.js'], {
  env: { ...process.env, PORT: '0', DATA_DIR: folder, DATABASE_URL: postgres.address },
  stdio: ['ignore', 'pipe', 'inherit'],
})
const [printed] = (await once(server.stdout, 'data')) as [Buffer]
const address = /Korvana: (\S+)/.exec(printed.toString())?.[1] ?? ''
const browser = await startBrowser({ address })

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
  const { time, kilobytes } = await browser.firstVisits('/login', 'input[type=password]')
  tell('script and style of a first visit to the login page', kilobytes, ' kB')
  tell('ready to type there after', time, ' ms')
}

async function idleMemory(): Promise<void> {
  await pause(3000)
  const resident = /VmRSS:\s+(\d+) kB/.exec(readFileSync(`/proc/${server.pid}/status`, 'utf8'))?.[1]
  tell('memory of an idle server on PostgreSQL', Number(resident) / 1024, ' MB')
}
