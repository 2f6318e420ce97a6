import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { ofPerson } from '../../limits/concurrency'
import { queueKeyOf } from '../../limits/turns'
import { type Requester, resumeAfter } from '../../limits/work'
import { KeyedSemaphore } from '../../semaphore'
import { blame, SettingsError } from '../../settings'
import { sharedCommits } from './commits'
import { type Database, type HeldConnection, NoConnection, type Row } from './database'
import { watchServer } from './outage'
import { GatheringSocket, sharedConnection } from './sharedConnection'
import { watchSilence } from './silence'
import { statementNames } from './statements'

const { Pool, Client } = pg

/** Milliseconds for statements that pages wait for, since connections are few. Jobs have no limit. */
const longestStatement = 30_000
/**
 * Milliseconds after which the server ends a silent transaction, because its process hangs or is gone. A healthy
 * process ends it sooner (`session.ts`).
 */
const longestSilence = 25_000
const mostConnections = 10

/** Overrides the defaults of the host. LZ4 is as fast as in the embedded database, if the server supports it. */
const ownSettings = `SELECT set_config(name, 'lz4', false) FROM pg_settings
  WHERE name = 'default_toast_compression' AND 'lz4' = ANY(enumvals)
  UNION ALL SELECT set_config(name, '0', false) FROM pg_settings WHERE name = 'idle_session_timeout'
  UNION ALL SELECT set_config('default_transaction_isolation', 'read committed', false)`

/** Limits the connections of a pool that one person may use, and one address, so that others get some too. */
function inShares(most: number) {
  const [persons, addresses] = [new KeyedSemaphore(most), new KeyedSemaphore(mostConnections / 2)]
  return <R>(requester: Requester, work: () => Promise<R>): Promise<R> =>
    persons.run(queueKeyOf(requester), () => addresses.run(requester.address, work))
}

export async function openPostgres(connectionString: string, processName: string): Promise<Database> {
  // With keep-alive, a server that disappears without closing its connections is noticed.
  const options = {
    connectionString,
    application_name: processName,
    connectionTimeoutMillis: 30_000,
    // Long, since a new connection has to prepare all statements again.
    idleTimeoutMillis: 300_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
    // Statements are sent at once, without waiting for earlier answers on the same connection.
    pipeline: true,
    stream: () => new GatheringSocket(),
  }
  const pool = new Pool({ ...options, max: mostConnections, statement_timeout: longestStatement })
  // Transactions have a pool of their own: while they wait for each other, reads still get connections.
  const timeouts = { statement_timeout: longestStatement, idle_in_transaction_session_timeout: longestSilence }
  const writers = new Pool({ ...options, max: mostConnections, ...timeouts })
  const server = watchServer(options)
  const { failed } = server
  const watch = watchSilence(options)
  for (const each of [pool, writers]) {
    each.on('error', server.noted)
    // The next statement reports a broken connection. Without this listener, its `error` event would end the process.
    each.on('connect', (client) => {
      client.on('error', server.noted)
      watch(client)
      client.query(ownSettings).catch(server.noted)
    })
  }
  // Searches need `normalize`, which works only in a UTF-8 database.
  await pool.query(`SELECT normalize('')`).catch(blame('DATABASE_URL'))
  let closed = false
  /** All channels share one connection, since each `NOTIFY` wakes every connection that listens. */
  const channels = new Map<string, (payload: string) => void>()
  let listener: Promise<pg.Client> | undefined

  async function listen(channel: string, heard: (payload: string) => void): Promise<void> {
    const client = await (listener ??= openListener())
    await client.query(`LISTEN ${channel}`)
    channels.set(channel, heard)
  }

  async function openListener(): Promise<pg.Client> {
    const client = new Client(options)
    client.on('notification', ({ channel, payload = '' }) => channels.get(channel)?.(payload))
    client.on('error', server.noted)
    try {
      await client.connect()
      watch(client)
      await client.query(ownSettings)
      for (const channel of channels.keys()) await client.query(`LISTEN ${channel}`)
    } catch (error) {
      void client.end()
      throw server.noted(error as Error)
    }
    client.once('end', listenAgain)
    // Notifications may have been missed meanwhile.
    for (const heard of channels.values()) heard('')
    return client
  }

  function listenAgain(): void {
    setTimeout(() => {
      if (!closed) (listener = openListener()).catch(listenAgain)
    }, 1000).unref()
  }

  /** Checks that notifications arrive. They do not behind a pooler that hands out connections by the transaction. */
  async function expectNotices(): Promise<void> {
    let heard = () => {}
    const echo = new Promise<true>((resolve) => (heard = () => resolve(true)))
    await listen('korvana_echo', heard)
    await pool.query('NOTIFY korvana_echo')
    if (await Promise.race([echo, pause(longestStatement, false, { ref: false })])) return
    throw new SettingsError('DATABASE_URL: los avisos de PostgreSQL (LISTEN) no llegan por esta dirección. Si hay un '
      + 'PgBouncer delante, tiene que repartir las conexiones por sesión (pool_mode = session)')
  }

  const nameOf = statementNames()
  const queryOn = (client: pg.Pool | pg.PoolClient) => async <T extends Row>(sql: string, values: unknown[] = []) =>
    (await client.query<T>({ name: nameOf(sql), text: sql, values }).catch(failed)).rows
  const onSharedConnection = sharedConnection(pool)

  async function connect(): Promise<HeldConnection> {
    const client = await writers.connect().catch((error: Error) => {
      throw new NoConnection(server.noted(error).message)
    })
    return { query: queryOn(client), release: (isBroken) => client.release(isBroken) }
  }

  /** Returns a connection without a time limit, for the server's own work. */
  async function connectForLong(): Promise<HeldConnection> {
    const { query, release } = await connect()
    query('SET statement_timeout = 0').catch(() => {})
    return {
      query,
      release(isBroken) {
        query('RESET statement_timeout').catch(() => {})
        release(isBroken)
      },
    }
  }

  const [reading, writing] = [inShares(ofPerson.connectionsForReading), inShares(ofPerson.connectionsForWriting)]
  /** Returns a connection that counts as the requester's until it is released. */
  const connectFor = (requester: Requester) => new Promise<HeldConnection>((resolve, reject) => {
    writing(requester, async () => {
      const { query, release } = await connect()
      await new Promise<void>((end) => resolve({ query, release: (isBroken) => end(release(isBroken)) }))
    }).catch(reject)
  })

  async function askAlone<T extends Row>(sql: string, values?: unknown[]): Promise<T[]> {
    const { query, release } = await connectForLong()
    return query<T>(sql, values).finally(release)
  }

  const write = sharedCommits(connect)
  await expectNotices().catch(blame('DATABASE_URL'))

  return {
    shared: true,
    query: <T extends Row>(sql: string, values?: unknown[]) => resumeAfter(({ requester }) => {
      // Prepared statements are fast enough to share a connection.
      if (nameOf(sql)) return onSharedConnection((client) => queryOn(client)<T>(sql, values)).catch(failed)
      return requester ? reading(requester, () => queryOn(pool)<T>(sql, values)) : askAlone<T>(sql, values)
    }),
    run: async (script) => void (await askAlone(script)),
    async hold() {
      const { query, release } = await resumeAfter(({ requester }) =>
        (requester ? connectFor(requester) : connectForLong()))
      return { query: (sql, values) => resumeAfter(() => query(sql, values)), release }
    },
    write: (planned) => resumeAfter(() => write(planned)),
    listen,
    notify: async (channel, payloads) => {
      const sql = 'SELECT pg_notify($1, payload) FROM jsonb_array_elements_text($2::jsonb) AS payload'
      await pool.query(sql, [channel, JSON.stringify(payloads)]).catch(failed)
    },
    close: async () => {
      closed = true
      server.close()
      await listener?.then((client) => client.end(), () => {})
      await Promise.all([pool.end(), writers.end()])
    },
  }
}
