import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as tick } from 'node:timers/promises'
import { afterAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { expectAllSql, Planned, rowsOf } from '@/server/platform/database/documents/planned'
import { openEmbedded } from '@/server/platform/database/engines/embedded'
import { DatabaseThread } from '@/server/platform/database/engines/thread'
import { readTogether } from '@/server/platform/database/engines/together'
import { Requester, resume } from '@/server/platform/limits/work'
import { provided } from '../../later'
import { megabytesIn, noise } from '../load'

describe.skipIf(process.env.TEST_DATABASE_URL)('The embedded database', () => {
  const root = mkdtempSync(join(tmpdir(), 'korvana embedded-'))
  afterAll(() => rmSync(root, { recursive: true, force: true }))

  const openFor = async (name: string) =>
    openEmbedded({ folder: join(root, name), dump: new Blob([await provided(process.env.TEST_EMPTY_DATABASE!)]) })

  async function open(name: string) {
    const database = await openFor(name)
    onTestFinished(() => database.close())
    return database
  }

  function record(n: number): Planned {
    const planned = new Planned()
    planned.add({ sql: `INSERT INTO records SELECT n FROM ${rowsOf('n int')} RETURNING 1`, row: JSON.stringify({ n }) })
    return planned
  }

  it('does not grow when a large record is changed again and again', async () => {
    const database = await open('growing')
    await database.run(`CREATE TABLE records (doc text); INSERT INTO records VALUES ('')`)
    for (let change = 0; change < 1000; change++) await database.query('UPDATE records SET doc = $1', [noise(150_000)])
    expect(megabytesIn(join(root, 'growing', 'base'))).toBeLessThan(90)
    expect(megabytesIn(join(root, 'growing', 'pg_wal'))).toBeLessThan(110)
  })

  it('lets the server work for others during a statement, whose time counts for the person who needs it', async () => {
    const database = await open('busy')
    const requester = new Requester('203.0.113.1')
    const paid = vi.spyOn(requester, 'pay')
    await resume({ name: 'work', requester })
    const state = { isAnswered: false, turns: 0 }
    void database.query('SELECT count(*) FROM generate_series(1, 200000)').then(() => (state.isAnswered = true))
    for (; !state.isAnswered; state.turns++) await tick()
    expect(state.turns).toBeGreaterThan(100)
    expect(paid.mock.calls.reduce((sum, [time]) => sum + time, 0)).toBeGreaterThan(10)
  })

  it('answers a shared query at once, even if somebody with many other queries waits for it, too', async () => {
    const database = await open('shared')
    const same = () => readTogether(database, 'SELECT $1 AS same', ['same'])
    let answered = 0
    await resume({ name: 'work', requester: new Requester('203.0.113.2') })
    const many = Array.from({ length: 200 }, async () => {
      await database.query('SELECT count(*) FROM generate_series(1, 5000)')
      answered++
    })
    many.push(same().then(() => {}))
    await resume({ name: 'work', requester: new Requester('203.0.113.3') })
    expect(await same()).toMatchObject([{ same: 'same' }])
    expect(answered).toBeLessThan(20)
    await Promise.all(many)
  })

  it('lets people write in one turn, even if somebody with many queries waits, too', async () => {
    const database = await open('written')
    await database.run(`CREATE TABLE records (n int); ${expectAllSql}`)
    let answered = 0
    await resume({ name: 'work', requester: new Requester('203.0.113.4') })
    const many = Array.from({ length: 20 }, async () => {
      await database.query('SELECT count(*) FROM generate_series(1, 20000)')
      answered++
    })
    await resume({ name: 'work', requester: new Requester('203.0.113.5') })
    await database.write(record(1))
    expect(answered).toBeLessThan(4)
    await Promise.all(many)
  })

  it('ends the process after a fatal error, and logs the reason', async () => {
    const database = await openFor('full')
    const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never)
    const told = vi.spyOn(console, 'error').mockImplementation(() => {})
    onTestFinished(() => void vi.restoreAllMocks())
    // Without this folder the database cannot go on with its log.
    rmSync(join(root, 'full', 'pg_wal'), { recursive: true })
    const change = async () => {
      await database.query('CREATE TABLE lost ()')
      await database.query('SELECT pg_switch_wal()')
      await database.query('DROP TABLE lost')
    }
    await expect(change()).rejects.toMatchObject({ severity: 'PANIC' })
    expect(told.mock.calls).toEqual([['La base de datos se ha detenido:', expect.stringContaining('pg_wal')]])
    expect(exit.mock.calls).toEqual([[1]])
  })

  it('can be opened even if its first start was interrupted', async () => {
    vi.spyOn(DatabaseThread.prototype, 'close').mockImplementationOnce(async () => {
      rmSync(join(root, 'first.new', 'global'), { recursive: true })
      throw new Error('Killed')
    })
    await expect(open('first')).rejects.toThrow('Killed')
    expect(await (await open('first')).query('SELECT 1 AS one')).toEqual([{ one: 1 }])
  })

  // Only root may mount a disk, and only if the machine has loop devices.
  const canMount = process.getuid?.() === 0 && existsSync('/dev/loop-control')

  function mount(disk: string): string {
    const name = `${disk} mounted`
    mkdirSync(join(root, name))
    execFileSync('mount', ['-o', 'loop', disk, name], { cwd: root })
    onTestFinished(() => void execFileSync('umount', ['--lazy', name], { cwd: root }))
    return name
  }

  it.skipIf(!canMount)('loses nothing that it has confirmed in a power cut', async () => {
    execFileSync('sh', ['-c', 'truncate --size 300M disk && mkfs.ext4 -q disk'], { cwd: root })
    const database = await open(`${mount('disk')}/database`)
    await database.run(`CREATE TABLE records (n int); ${expectAllSql}`)
    await Promise.all(Array.from({ length: 100 }, (_, n) => database.write(record(n))))
    // The copy lacks what the system has only in memory. It is repeated if something was written meanwhile.
    execFileSync('sh', ['-c', 'until cp disk copy && cmp -s disk copy; do :; done'], { cwd: root, timeout: 60_000 })
    const after = await open(`${mount('copy')}/database`)
    expect(await after.query('SELECT count(*)::int AS count FROM records')).toEqual([{ count: 100 }])
  })

  it.each(['PG_VERSION', 'base'])('is never replaced by an empty one if it is damaged: without %s', async (part) => {
    const name = `without ${part}`
    await (await openFor(name)).close()
    rmSync(join(root, name, part), { recursive: true })
    await expect(open(name)).rejects.toThrow('DATA_DIR: la base de datos no se abre. Si está dañada')
  })

  it.each(['secret.key', 'database.old'])('is not created beside %s, since its data are elsewhere', async (sign) => {
    mkdirSync(join(root, `with ${sign}`))
    writeFileSync(join(root, `with ${sign}`, sign), '')
    await expect(open(`with ${sign}/database`)).rejects.toThrow('indica DATABASE_URL')
  })
})
