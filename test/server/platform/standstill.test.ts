import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { builtProgram, startCompanion } from '../../companion'
import { testPage } from '../support'

it('A call that stands still costs one restart and no second, and a machine that sleeps costs none', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'korvana-standing-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true, force: true }))
  const program = builtProgram('test/server/platform/standingServer.ts')
  onTestFinished(program.remove)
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
  // An answer for somebody else comes in the same moment.
  void first.guilty('stand').catch(() => {})
  void first.other('take', 'x').catch(() => {})
  await first.companion.printed(/responder a nadie, ocupada con stand de 203\.0\.113\.7: se termina el proceso/)

  const second = await start()
  await expect(second.guilty('stand')).rejects.toThrow('ha detenido Korvana')
  expect(await second.guilty('take', 'x')).toBe(1)
  expect(await second.other('sleep')).toBe('timed-out')
  await pause(1500)
  expect(await second.other('take', 'x')).toBe(1)
}, 120_000)
