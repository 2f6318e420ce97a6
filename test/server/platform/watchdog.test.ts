import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { builtProgram, startCompanion } from '../../companion'
import { testPage } from '../support'

const program = builtProgram('test/server/platform/blockedServer.ts')
afterAll(program.remove)
/** An endless query blocks others only in the embedded database, which runs one statement at a time. */
const calls = process.env.TEST_DATABASE_URL ? ['stand'] : ['stand', 'search']

it.each(calls)('An endless %s causes a single restart, and a machine that sleeps causes none', async (name) => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'korvana-standing-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true, force: true }))
  const env = { DATA_DIR, PORT: '0', LIMIT_FACTOR: '1', TRUST_PROXY: '1', DATABASE_URL: process.env.TEST_DATABASE_URL }

  async function start() {
    const companion = startCompanion([process.execPath, program.path], { env }, 'KILL')
    onTestFinished(companion.end)
    const [, address = ''] = await companion.printed(/Listening at (\S+) now/)
    const from = (ip: string) => {
      const page = testPage({ address }, { 'X-Forwarded-For': ip })
      onTestFinished(page.close)
      return (name: string, ...args: unknown[]) => page.connection.call(name, args)
    }
    return { companion, guilty: from('203.0.113.7'), other: from('203.0.113.8') }
  }

  const first = await start()
  expect(await first.other('take', 'x')).toBe(1)
  // A call of somebody else, who must not be blamed, is answered at the same moment.
  void first.guilty(name).catch(() => {})
  void first.other('take', 'x').catch(() => {})
  await first.companion.printed(RegExp(`ocupada con ${name} de 203\\.0\\.113\\.7: se termina el proceso`))

  const second = await start()
  await expect(second.guilty(name)).rejects.toThrow('ha detenido Korvana')
  expect(await second.guilty('take', 'x')).toBe(1)
  if (name === 'search') expect(await second.other('searchMuch')).toBe(12)
  expect(await second.other('sleep')).toBe('timed-out')
  await pause(1500)
  expect(await second.other('take', 'x')).toBe(1)
})
