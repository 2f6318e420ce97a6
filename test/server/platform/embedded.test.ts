import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { afterAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { openEmbedded } from '@/server/platform/database/embedded'
import { megabytesIn, noise } from '../load'

describe.skipIf(process.env.TEST_DATABASE_URL)('the embedded database', { timeout: 120_000 }, () => {
  const root = mkdtempSync(join(tmpdir(), 'korvana-embedded-'))
  afterAll(() => rmSync(root, { recursive: true, force: true }))

  async function open(name: string) {
    const dump = new Blob([readFileSync(process.env.TEST_EMPTY_DATABASE!)])
    const database = await openEmbedded({ folder: join(root, name), dump })
    onTestFinished(() => database.close())
    return database
  }

  it('does not grow with the changes of a large record', async () => {
    const database = await open('growing')
    await database.run(`CREATE TABLE records (doc text); INSERT INTO records VALUES ('')`)
    for (let change = 0; change < 1000; change++) await database.query('UPDATE records SET doc = $1', [noise(150_000)])
    expect(megabytesIn(join(root, 'growing', 'base'))).toBeLessThan(90)
    expect(megabytesIn(join(root, 'growing', 'pg_wal'))).toBeLessThan(110)
  })

  it('lets others be heard during a row of statements', async () => {
    const database = await open('busy')
    let done = 0
    const doneWhenHeard = new Promise<number>((resolve) => setTimeout(() => resolve(done), 1))
    for (; done < 100; done++) await database.query('SELECT count(*) FROM generate_series(1, 20000)')
    expect(await doneWhenHeard).toBeLessThan(50)
  })

  it('is not spoken to after its end, which ends the process', async () => {
    const database = await open('full')
    const full = Object.assign(new Error('No space left on device'), { severity: 'PANIC' })
    const spoken = vi.spyOn(PGlite.prototype, 'execProtocolStream').mockRejectedValueOnce(full)
    const exit = vi.spyOn(process, 'exit').mockImplementation(() => { throw full })
    vi.spyOn(console, 'error').mockImplementation(() => {})
    onTestFinished(() => void vi.restoreAllMocks())
    await expect(database.query('COMMIT')).rejects.toBe(full)
    expect([spoken.mock.calls.length, exit.mock.calls]).toEqual([1, [[1]]])
  })

  it('opens after a first start that was cut short', async () => {
    const create = PGlite.create.bind(PGlite)
    vi.spyOn(PGlite, 'create').mockImplementationOnce(async (options: unknown) => {
      const { dataDir } = options as { dataDir: string }
      await (await create(options as object)).close()
      rmSync(join(dataDir, 'global'), { recursive: true })
      throw new Error('Killed')
    })
    await expect(open('first')).rejects.toThrow('Killed')
    expect(await (await open('first')).query('SELECT 1 AS one')).toEqual([{ one: 1 }])
  })
})
