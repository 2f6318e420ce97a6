import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { Change } from '@/server/platform/database/documents/changes'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { openPostgres } from '@/server/platform/database/engines/postgres'
import { Notifier } from '@/server/platform/database/processes/notifier'
import { limit } from '@/server/platform/limits/limits'
import { LiveQuery, query } from '@/server/platform/live/liveQuery'
import { transaction } from '@/server/platform/transaction'
import type { Server } from '@/server/server'
import { testPage, testServer, unique } from '../support'

/** Only on a database server: the embedded database can be used by one process only. */
describe.runIf(process.env.TEST_DATABASE_URL)('Two servers on one database', () => {
  let servers: Server[]
  beforeAll(async () => {
    servers = await Promise.all([testServer(), testServer()])
  })
  afterAll(() => Promise.all(servers.map((server) => server.close())))

  it('see each other\'s changes, and end a login everywhere', async () => {
    const [here, there] = [testPage(servers[0]!), testPage(servers[1]!)]
    const email = `${unique('ana')}@example.com`
    await here.call('userSignup', email, 'secreto')
    await here.signIn(email, 'secreto')
    await there.signIn(email.toUpperCase(), 'secreto')
    await there.subscribe('account')
    const account = () => there.cache.collection('accounts').findOne()
    expect(account()?.roles).toEqual([])
    // An empty transaction, as at every start of the areas. It has no changes to publish.
    await transaction(servers[0]!.services, ({ lock }) => lock('nothing'))
    await servers[0]!.services.db.accounts.update(account()!._id, ({ roles }) => void roles.push('client'))
    await expect.poll(() => account()?.roles).toEqual(['client'])
    await here.call('changePassword', 'secreto', 'otra clave')
    await expect.poll(account).toBeUndefined()
    here.close()
    there.close()
  })

  it('let a third one start that creates indexes, while somebody writes to one table after the other', async () => {
    const { database } = servers[0]!.services
    const [first, last] = ['accounts emailKey', 'professionals userId']
    await database.run(`DROP INDEX "${first}", "${last}"`)
    const writer = await database.hold()
    const write = (table: string) => writer.query(`UPDATE "${table}" SET version = version WHERE id = ''`)
    await writer.query('BEGIN')
    await write('professionals')
    const starting = testServer()
    const isWaiting = `SELECT 1 FROM pg_locks WHERE NOT granted AND relation = 'professionals'::regclass`
    await expect.poll(() => database.query(isWaiting)).toHaveLength(1)
    await write('accounts')
    await writer.query('COMMIT')
    writer.release()
    await (await starting).close()
  })

  it('can read a table that a third one is waiting to change, while a backup reads it, too', async () => {
    const { database } = servers[0]!.services
    await database.run('ALTER TABLE workouts DROP name_order, DROP name_folded')
    const backup = await database.hold()
    await backup.query('BEGIN')
    await backup.query('SELECT id FROM workouts')
    const starting = testServer()
    const isWaiting = `SELECT 1 FROM pg_locks WHERE NOT granted AND relation = 'workouts'::regclass`
    await expect.poll(() => database.query(isWaiting)).toHaveLength(1)
    await database.query('SELECT id FROM workouts')
    await backup.query('COMMIT')
    backup.release()
    await (await starting).close()
  })

  it('refuse a database that is not in UTF-8, and say why', async () => {
    const name = unique('ascii')
    await servers[0]!.services.database.run(`CREATE DATABASE ${name} TEMPLATE template0 ENCODING SQL_ASCII`)
    const address = process.env.TEST_DATABASE_URL!.replace(/test_\w+/, name)
    await expect(openPostgres(address, name)).rejects.toThrow('DATABASE_URL: la base de datos tiene que estar en UTF-8')
  })

  it('do not wait for ever for a third one that hangs in a transaction', async () => {
    const { query, release } = await servers[0]!.services.database.hold()
    const [setting] = await query<{ limit: string }>(`SELECT setting AS limit FROM pg_settings
      WHERE name = 'idle_in_transaction_session_timeout'`)
    release()
    // A healthy process gives up by itself after 20 s.
    expect(Number(setting!.limit)).toBeGreaterThan(20_000)
    // The longest time for which others wait for a lock.
    expect(Number(setting!.limit)).toBeLessThan(30_000)
  })

  it('share their rate limits', async () => {
    const [here, there] = servers.map(({ services }) => services.limits)
    const all = limit(unique('tries'), { most: 1, per: 'day', reason: 'Basta.' })('ana', 1000)
    const outcome = async () => there!.check(all)
    const takeBack = here!.count(all)
    await expect.poll(() => outcome().catch(String)).toContain('Basta. Vuelve a intentarlo en 24 horas.')
    takeBack()
    await expect.poll(() => outcome().catch(String)).toBeUndefined()
  })

  it('get a change later if it could not be read at first', async () => {
    const page = testPage(servers[1]!)
    const email = `${unique('leo')}@example.com`
    await page.call('userSignup', email, 'secreto')
    await page.signIn(email, 'secreto')
    await page.subscribe('account')
    const account = () => page.cache.collection('accounts').findOne()
    const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
    const reading = vi.spyOn(servers[1]!.services.database, 'query').mockRejectedValueOnce(new Error('No connection'))
    await servers[0]!.services.db.accounts.update(account()!._id, (stored) => {
      stored.roles.push('client')
      // Too long to be sent with the notification.
      stored.devices = ['x'.repeat(8000)]
    })
    await expect.poll(() => account()?.roles).toEqual(['client'])
    expect(silent).toHaveBeenCalled()
    reading.mockRestore()
    silent.mockRestore()
    page.close()
  })

  it('get the change of a long document, even if nobody was subscribed to it at the previous change', async () => {
    const { database, changes } = servers[1]!.services
    const { leads } = servers[0]!.services.db
    const lead = { name: 'Ana', email: '', surname: 'x'.repeat(8000), professionalId: '', createdAt: '' }
    const { _id } = await leads.insert(lead)
    await pause(200)
    const heard: string[] = []
    const hear = (text: string) => void heard.push(text)
    const listener = { send: hear, drop: hear, settling() {} }
    const live = new LiveQuery(query('leads', { _id }, ['name']), database, changes, listener)
    await live.open()
    await leads.update(_id, (stored) => void (stored.name = 'Eva'))
    await expect.poll(() => heard).toEqual([JSON.stringify({ _id, name: 'Eva' })])
    live.close()
  })

  it('get the change of a document whose first commit had failed', async () => {
    const { services: { db, changes } } = servers[0]!
    const there = servers[1]!.services
    const lead = { _id: unique('lead'), name: 'Ana', email: '', surname: '', professionalId: '', createdAt: '' }
    const heard: string[] = []
    const listener = { send: (text: string) => void heard.push(text), drop() {}, settling() {} }
    const live = new LiveQuery(query('leads', { _id: lead._id }, ['name']), there.database, there.changes, listener)
    await live.open()
    changes.otherProcesses!.tell([new Change('leads', lead._id, 1, lead)], false)
    await pause(200)
    await db.leads.insert(lead)
    await db.leads.update(lead._id, (stored) => void (stored.name = 'Eva'))
    await expect.poll(() => heard.at(-1)).toEqual(JSON.stringify({ _id: lead._id, name: 'Eva' }))
    live.close()
  })

  it('get the changes of a third one that died before it could notify them', async () => {
    const page = testPage(servers[1]!)
    const email = `${unique('noa')}@example.com`
    await page.call('userSignup', email, 'secreto')
    await page.signIn(email, 'secreto')
    await page.subscribe('account')
    const account = () => page.cache.collection('accounts').findOne()
    const dying = await testServer()
    // Once the servers know of this connection of a previous version, they also know of the third server.
    const former = new pg.Client({ connectionString: process.env.TEST_DATABASE_URL, application_name: 'korvana-1' })
    await former.connect()
    await expect.poll(() => servers[1]!.services.changes.histories.mayBegin).toBe(false)
    const silenced = [
      vi.spyOn(Notifier.prototype, 'tell').mockImplementation(() => {}),
      vi.spyOn(Notifier.prototype, 'close').mockResolvedValue(),
    ]
    await dying.services.db.accounts.update(account()!._id, ({ roles }) => void roles.push('client'))
    await dying.close()
    for (const spy of silenced) spy.mockRestore()
    await expect.poll(() => account()?.roles).toEqual(['client'])
    await former.end()
    page.close()
  })

  it('recover with the database, log an outage once, and sign nobody out', async () => {
    const page = testPage(servers[0]!)
    const email = `${unique('eva')}@example.com`
    await page.call('userSignup', email, 'secreto')
    await page.signIn(email, 'secreto')
    await page.subscribe('account')
    const account = () => page.cache.collection('accounts').findOne()
    const seen: unknown[] = []
    const watching = setInterval(() => seen.push(account()?.email), 10)
    const told = [vi.spyOn(console, 'error'), vi.spyOn(console, 'log')].map((spy) => spy.mockImplementation(() => {}))
    const health = async () => (await fetch(`${servers[0]!.address}/api/health`)).status

    expect(await health()).toBe(200)
    // A connection that breaks while somebody uses it emits an error. Without a listener, that would end the process.
    const connecting = vi.spyOn(pg.Pool.prototype, 'connect')
    const reading = servers[0]!.services.database.query('SELECT pg_sleep(60) LIMIT 1')
    const broken = reading.then(() => {}, (error: unknown) => error)
    const client = await (connecting.mock.results.at(-1)!.value as unknown as Promise<pg.PoolClient>)
    connecting.mockRestore()
    client.emit('error', new Error('Connection terminated'))
    const outage = await stopDatabase()
    expect(await broken).toBeInstanceOf(DatabaseLost)
    page.sockets().at(-1)!.terminate()
    const opened = page.subscribe('account')
    await pause(2500)
    expect(await health()).toBe(503)
    await outage.end()
    await opened
    await expect.poll(() => page.call('fileKey').then(() => true, () => false)).toBe(true)
    await expect.poll(health).toBe(200)
    await expect.poll(() => told.map(({ mock }) => mock.calls.length)).toEqual([servers.length, servers.length])
    told.forEach((spy) => spy.mockRestore())
    clearInterval(watching)
    expect(new Set(seen)).toEqual(new Set([email]))

    await expect.poll(outage.listeners).toBe(servers.length)
    await servers[1]!.services.db.accounts.update(account()!._id, ({ roles }) => void roles.push('client'))
    await expect.poll(() => account()?.roles).toEqual(['client'])
    page.close()
    await outage.forget()
  })

  it('can write again as soon as a database is no longer read-only', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    // Writes as jobs do.
    const write = () => servers[0]!.services.database.run('DELETE FROM jobs WHERE false').then(() => true, () => false)
    const setting = 'default_transaction_read_only'
    const outage = await stopDatabase(`SET ${setting} = on`, `RESET ${setting}`)
    // The last failed write leaves a connection that stays read-only.
    for (const _ of [1, 2, 3]) expect(await write()).toBe(false)
    await outage.end()
    await expect.poll(write, { timeout: 10_000 }).toBe(true)
    await outage.forget()
  })
})

/** Ends every connection to the test's database, and until `end` refuses new ones, or lets them only read. */
async function stopDatabase(stop = 'ALLOW_CONNECTIONS false', goOn = 'ALLOW_CONNECTIONS true') {
  const address = process.env.TEST_DATABASE_URL!
  const [, name = ''] = /\/(test_\w+)\?/.exec(address) ?? []
  const operator = new pg.Client({ connectionString: address.replace(`/${name}?`, '/postgres?') })
  await operator.connect()
  await operator.query(`ALTER DATABASE ${name} ${stop}`)
  await operator.query('SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE datname = $1', [name])
  return {
    end: () => operator.query(`ALTER DATABASE ${name} ${goOn}`),
    async listeners() {
      const listening = `SELECT pid FROM pg_stat_activity WHERE datname = $1 AND query LIKE 'LISTEN %'`
      return (await operator.query(listening, [name])).rowCount
    },
    forget: () => operator.end(),
  }
}
