import pg from 'pg'
import { KeyedLock } from '../keyedLock'
import { carriedOn, type Payer, sharedTime } from '../limits/work'
import { Semaphore } from '../semaphore'
import { blame } from '../settings'
import { sharedCommits } from './commits'
import { type Database, type HeldConnection, NoConnection, type Row } from './database'
import { commonLine, GatheringSocket } from './line'
import { watchServer } from './outage'
import { statementNames } from './statements'

const { Pool, Client } = pg

/** Milliseconds, for what pages ask: there are few lines, and many wait for them. Jobs have as long as they need. */
const longestStatement = 30_000
const mostLines = 10
/** The others are left to those who write from elsewhere. */
const mostOfAddress = mostLines / 2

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
  const pool = new Pool({ ...options, max: mostLines, statement_timeout: longestStatement })
  // Transactions that wait for each other must not use up the connections of those who read.
  const writers = new Pool({ ...options, max: mostLines })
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

  /** The milliseconds that a statement may take on each line of those who write. */
  const allowed = new WeakMap<pg.PoolClient, number>()

  async function connect(longest: number): Promise<HeldConnection> {
    const client = await writers.connect().catch((error: Error) => {
      throw new NoConnection(server.noted(error).message)
    })
    const query = queryOn(client)
    if (allowed.get(client) !== longest) query(`SET statement_timeout = ${longest}`).catch(() => {})
    allowed.set(client, longest)
    return { query, release: (isBroken) => client.release(isBroken) }
  }

  const turns = new KeyedLock()
  const addresses = new Map<string, Semaphore>()
  /** Whoever begins many transactions at once has one connection, and all at his address have a few. */
  async function hold(payer?: Payer): Promise<HeldConnection> {
    if (!payer) return connect(0)
    const { name, address } = payer
    const end = await turns.acquire([name])
    const places = addresses.get(address) ?? new Semaphore(mostOfAddress)
    addresses.set(address, places)
    await places.enter()
    const leave = () => {
      places.leave()
      if (places.isIdle) addresses.delete(address)
      end()
    }
    const { query, release } = await connect(longestStatement).catch((error: Error) => {
      leave()
      throw error
    })
    return {
      query,
      release(isBroken) {
        release(isBroken)
        leave()
      },
    }
  }

  async function askAlone<T extends Row>(sql: string, values?: unknown[]): Promise<T[]> {
    const { query, release } = await hold()
    return query<T>(sql, values).finally(release)
  }

  const write = sharedCommits(() => connect(longestStatement))
  const paid = sharedTime()
  /** Whoever asks pays for the time. */
  const asked = <R>(ask: (payer?: Payer) => Promise<R>) => carriedOn(({ payer }) => paid(payer, ask(payer)))

  return {
    shared: true,
    query: <T extends Row>(sql: string, values?: unknown[]) => asked((payer) => {
      // What is prepared is quick.
      if (nameOf(sql)) return onCommonLine((line) => queryOn(line)<T>(sql, values)).catch(failed)
      return payer ? queryOn(pool)<T>(sql, values) : askAlone<T>(sql, values)
    }),
    run: async (script) => void (await askAlone(script)),
    async hold() {
      const { query, release } = await carriedOn(({ payer }) => hold(payer))
      return { query: (sql, values) => asked(() => query(sql, values)), release }
    },
    write: (planned) => asked(() => write(planned)),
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
