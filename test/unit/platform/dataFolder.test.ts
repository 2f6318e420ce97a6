import { spawnSync } from 'node:child_process'
import { chmodSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { lockFolder, makePrivate } from '@/server/platform/dataFolder'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'korvana-folder-'))))
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/** Locks the folder several times at once, releases it again, and returns the outcomes. */
async function start(count: number): Promise<string[]> {
  const starts = await Promise.allSettled(Array.from({ length: count }, () => lockFolder(folder)))
  return starts.map((start) => {
    if (start.status === 'rejected') return (start.reason as Error).message
    start.value()
    return 'taken'
  })
}

/** Leaves the lock of a process that was killed. */
function kill(): void {
  const sign = join(folder, 'in-use-1')
  const program = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`
  expect(spawnSync(process.execPath, ['-e', program, sign]).signal).toBe('SIGKILL')
  expect(readdirSync(folder)).toEqual(['in-use-1'])
}

it.each([
  ['a new folder', () => {}],
  ['the folder of a process that was killed', kill],
])('Only one process gets %s, and releases it when it ends', async (_, prepare) => {
  prepare()
  for (let round = 0; round < 2; round++) {
    const starts = await start(5)
    expect(starts.filter((result) => result === 'taken')).toHaveLength(1)
    expect(starts.filter((result) => result.includes('ya usa la carpeta'))).toHaveLength(4)
  }
})

it.each(['.', 'new'])('Other users of the machine cannot read the data folder (%s)', async (name) => {
  chmodSync(folder, 0o755)
  await makePrivate(join(folder, name))
  expect(statSync(join(folder, name)).mode & 0o777).toBe(0o700)
})
