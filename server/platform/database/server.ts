import pg from 'pg'
import { KeyedLock } from '../keyedLock'
import { carriedOn } from '../limits/work'
import { blame } from '../settings'
import { sharedCommits } from './commits'
import { type Database, NoConnection, type Row } from './database'
import { commonLine, GatheringSocket } from './line'
import { watchServer } from './outage'
import { statementNames } from './statements'

const { Pool, Client } = pg

/** Milliseconds, for what pages ask: there are few lines, and many wait for them. Jobs have as long as they need. */
const longestQuestion = 30_000

/** A PostgreSQL server of its own. */
export async function openServer(connectionString: string, processName: string): Promise<Database> {
  // A server that has gone without a word is noticed.
  const options = {
    connectionString,
    application_name: processName,
    connectionTimeoutMillis: 30_000,
    // A new connection has to learn all statements anew.
    idleTimeoutMillis: 300_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
    // What is asked on one connection is sent at once, and does not wait for the answers before it.
    pipeline: true,
    stream: () => new GatheringSocket(),
  }
  const pool = new Pool({ ...options, max: 10, statement_timeout: longestQuestion })
  // Transactions that wait for each other must not use up the connections of those who read.
  const writers = new Pool({ ...options, max: 10 })
  const server = watchServer(options)
  const { failed } = server
  for (const each of [pool, writers]) {
    each.on('error', server.noted)
    // A connection that breaks while it is held fails its next statement. Unheard, it would end this process.
    each.on('connect', (client) => client.on('error', server.noted))
  }
  await pool.query('SELECT 1').catch(blame('DATABASE_URL'))
  let closed = false
  /** Every notice wakes each connection that listens, so all channels share one. */
  const channels = new Map<string, (notice: string) => void>()
  let listener: Promise<pg.Client> | undefined

  async function listen(channel: string, heard: (notice: string) => void): Promise<void> {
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
      for (const channel of channels.keys()) await client.query(`LISTEN ${channel}`)
    } catch (error) {
      void client.end()
      throw server.noted(error as Error)
    }
    client.once('end', listenAgain)
    // What happened while nobody listened is unknown.
    for (const heard of channels.values()) heard('')
    return client
  }

  function listenAgain(): void {
    setTimeout(() => {
      if (!closed) (listener = openListener()).catch(listenAgain)
    }, 1000).unref()
  }

  const nameOf = statementNames()
  const queryOn = (line: pg.Pool | pg.PoolClient) => async <T extends Row>(sql: string, values: unknown[] = []) =>
    (await line.query<T>({ name: nameOf(sql), text: sql, values }).catch(failed)).rows
  const onCommonLine = commonLine(pool)

  const turns = new KeyedLock()
  /** Whoever begins many transactions at once has one connection: there are few. */
  const hold = async (who?: string) => {
    const end = await turns.acquire(who === undefined ? [] : [who])
    const client = await writers.connect().catch((error: Error) => {
      end()
      throw new NoConnection(server.noted(error).message)
    })
    const query = queryOn(client)
    return {
      query: <T extends Row>(sql: string, values?: unknown[]) => carriedOn(() => query<T>(sql, values)),
      release(isBroken?: boolean) {
        client.release(isBroken)
        end()
      },
    }
  }
  const write = sharedCommits(() => hold())

  return {
    shared: true,
    query: <T extends Row>(sql: string, values?: unknown[]) =>
      // What is prepared is quick.
      carriedOn(({ payer }) => (nameOf(sql)
        ? onCommonLine((line) => queryOn(line)<T>(sql, values)).catch(failed)
        : queryOn(payer ? pool : writers)<T>(sql, values))),
    run: async (script) => void (await writers.query(script).catch(failed)),
    hold: () => carriedOn(({ payer }) => hold(payer?.name)),
    write: (planned) => carriedOn(() => write(planned)),
    listen,
    tell: async (channel, notices) => {
      const sql = 'SELECT pg_notify($1, notice) FROM jsonb_array_elements_text($2::jsonb) AS notice'
      await pool.query(sql, [channel, JSON.stringify(notices)]).catch(failed)
    },
    close: async () => {
      closed = true
      server.close()
      await listener?.then((client) => client.end(), () => {})
      await Promise.all([pool.end(), writers.end()])
    },
  }
}
