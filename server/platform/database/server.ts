import pg from 'pg'
import { blame } from '../settings'
import { sharedCommits } from './commits'
import { type Database, NoConnection, type Row } from './database'
import { commonLine, GatheringSocket } from './line'
import { watchServer } from './outage'
import { statementNames } from './statements'

const { Pool, Client } = pg

/** A PostgreSQL server of its own. */
export async function openServer(connectionString: string, processName: string): Promise<Database> {
  // A server that has gone without a word is noticed.
  const options = {
    connectionString,
    application_name: processName,
    connectionTimeoutMillis: 30_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
    // What is asked on one connection is sent at once, and does not wait for the answers before it.
    pipeline: true,
    stream: () => new GatheringSocket(),
  }
  const pool = new Pool({ ...options, max: 10 })
  // Transactions that wait for each other must not use up the connections of those who read.
  const writers = new Pool({ ...options, max: 10 })
  await pool.query('SELECT 1').catch(blame('DATABASE_URL'))
  const server = watchServer(options)
  const { failed } = server
  pool.on('error', server.noted)
  writers.on('error', server.noted)
  // A connection that breaks while it is held fails its next statement.
  writers.on('connect', (client) => client.on('error', server.noted))
  let closed = false
  const listeners = new Map<string, pg.Client>()

  async function listen(channel: string, heard: (payload: string) => void): Promise<void> {
    const client = new Client(options)
    client.on('notification', ({ payload }) => heard(payload ?? ''))
    client.on('error', server.noted)
    try {
      await client.connect()
      await client.query(`LISTEN ${channel}`)
    } catch (error) {
      void client.end()
      throw server.noted(error as Error)
    }
    listeners.set(channel, client)
    client.once('end', listenAgain)
    // What happened while nobody listened is unknown.
    heard('')

    function listenAgain(): void {
      setTimeout(() => closed || listen(channel, heard).catch(listenAgain), 1000).unref()
    }
  }

  const nameOf = statementNames()
  const queryOn = (line: pg.Pool | pg.PoolClient) => async <T extends Row>(sql: string, values: unknown[] = []) =>
    (await line.query<T>({ name: nameOf(sql), text: sql, values }).catch(failed)).rows
  const onCommonLine = commonLine(pool)

  const hold = async () => {
    const client = await writers.connect().catch((error: Error) => {
      throw new NoConnection(server.noted(error).message)
    })
    return { query: queryOn(client), release: (isBroken?: boolean) => client.release(isBroken) }
  }

  return {
    shared: true,
    query: <T extends Row>(sql: string, values?: unknown[]) =>
      // What is prepared is quick.
      nameOf(sql) ? onCommonLine((line) => queryOn(line)<T>(sql, values)).catch(failed) : queryOn(pool)<T>(sql, values),
    run: async (script) => void (await pool.query(script).catch(failed)),
    hold,
    write: sharedCommits(hold),
    listen,
    close: async () => {
      closed = true
      server.close()
      for (const listener of listeners.values()) await listener.end()
      await Promise.all([pool.end(), writers.end()])
    },
  }
}
