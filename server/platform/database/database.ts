import type pg from 'pg'
import { blame } from '../settings'
import { Turns } from './turns'

export interface Row {
  [column: string]: unknown
}

/** A connection that somebody has for himself, for a transaction. */
export interface Line extends Pick<Database, 'query'> {
  release(isBroken?: boolean): void
}

export type Queue = 'transactions' | 'single writes'

/** One SQL for both: PostgreSQL embedded in this process, or a server of its own. */
export interface Database {
  query<T extends Row>(sql: string, values?: unknown[]): Promise<T[]>
  /** Runs several statements as one. */
  run(script: string): Promise<void>
  /** On the embedded database everybody else waits until the line is released; there, readers and queues take turns. */
  hold(queue?: Queue): Promise<Line>
  /** Tells of each notice that another process sends on the channel; the embedded database has no other process. */
  listen(channel: string, heard: (payload: string) => void): Promise<void>
  readonly shared: boolean
  close(): Promise<void>
}

export interface Where {
  url?: string
  folder?: string
  /** What a new embedded database starts from, instead of being initialised. */
  dump?: Blob
  /** How this process is told from others on the same database. */
  processName: string
}

/** Opens the database of `url`, or the embedded one in `folder`; without a folder it lives in memory only. */
export async function openDatabase({ url, folder, dump, processName }: Where): Promise<Database> {
  if (url) return serverDatabase((await import('pg')).default, url, processName)
  return (await import('./embedded')).openEmbedded({ folder, dump })
}

async function serverDatabase(
  { Pool, Client }: typeof pg,
  connectionString: string,
  processName: string,
): Promise<Database> {
  // A server that has gone without a word is noticed.
  const line = {
    connectionString,
    connectionTimeoutMillis: 30_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
  }
  const pool = new Pool({ ...line, application_name: processName, max: 10 })
  // Transactions that wait for each other must not use up the connections of those who read.
  const writers = new Pool({ ...line, application_name: processName, max: 10 })
  pool.on('error', (error) => console.error('Base de datos:', error.message))
  writers.on('error', (error) => console.error('Base de datos:', error.message))
  // A connection that breaks while it is held fails its next statement.
  writers.on('connect', (client) => client.on('error', () => {}))
  await pool.query('SELECT 1').catch(blame('DATABASE_URL'))
  let closed = false
  const listeners = new Map<string, pg.Client>()

  async function listen(channel: string, heard: (payload: string) => void): Promise<void> {
    const client = new Client(line)
    client.on('notification', ({ payload }) => heard(payload ?? ''))
    client.on('error', (error) => console.error('Base de datos:', error.message))
    try {
      await client.connect()
      await client.query(`LISTEN ${channel}`)
    } catch (error) {
      void client.end()
      throw error
    }
    listeners.set(channel, client)
    client.once('end', listenAgain)
    // What happened while nobody listened is unknown.
    heard('')

    function listenAgain(): void {
      setTimeout(() => closed || listen(channel, heard).catch(listenAgain), 1000).unref()
    }
  }

  return {
    shared: true,
    query: async <T extends Row>(sql: string, values: unknown[] = []) => (await pool.query<T>(sql, values)).rows,
    run: async (script) => void (await pool.query(script)),
    hold: async () => lineOf(await writers.connect()),
    listen,
    close: async () => {
      closed = true
      for (const listener of listeners.values()) await listener.end()
      await Promise.all([pool.end(), writers.end()])
    },
  }
}

function lineOf(client: pg.PoolClient): Line {
  const turns = new Turns()
  return {
    query: <T extends Row>(sql: string, values: unknown[] = []) =>
      turns.run([''], async () => (await client.query<T>(sql, values)).rows),
    release: (isBroken) => void turns.run([''], async () => client.release(isBroken)),
  }
}
