import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Database } from '@/server/platform/database/engines/database'
import { Limits } from '@/server/platform/limits/limits'
import { hasHung, loadHangs } from '@/server/platform/limits/watchdog'

const later = (hours: number) => vi.setSystemTime(Date.now() + hours * 3_600_000)

it('A request that has hung a server is refused by all servers for a day, even after restarts', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => Date.now())
  const folder = mkdtempSync(join(tmpdir(), 'korvana-standstills-'))
  const processes: Limits[] = []
  onTestFinished(() => {
    vi.useRealTimers()
    clock.mockRestore()
    rmSync(folder, { recursive: true })
    for (const limits of processes) limits.close()
  })
  const listeners: ((notice: string) => void)[] = []
  const database = {
    listen: async (_, heard) => void listeners.push(heard),
    notify: async (_, notices) => notices.forEach((notice) => listeners.forEach((hear) => hear(notice))),
  } satisfies Partial<Database> as unknown as Database
  async function start(): Promise<void> {
    const limits = new Limits(1)
    await limits.share(database, `${processes.push(limits)}`)
    await loadHangs(folder, limits)
    vi.advanceTimersByTime(100)
    later(1)
  }
  const refusing = (name: string) => processes.map((limits) => hasHung(limits, '203.0.113.7', name))

  await start()
  writeFileSync(join(folder, 'standstills'), `${Date.now()} search 203.0.113.7 \n`)
  for (let restart = 0; restart < 4; restart++) await start()
  expect(refusing('search')).toEqual(Array(5).fill(true))
  expect(refusing('take')).toEqual(Array(5).fill(false))
  later(19)
  expect(refusing('search')).toEqual(Array(5).fill(true))
  later(2)
  expect(refusing('search')).toEqual(Array(5).fill(false))
})
