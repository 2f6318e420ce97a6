import pg from 'pg'
import { KeyedLock } from '../keyedLock'
import { blame } from '../settings'
import type { Database, HeldConnection, Row } from './database'
import { watchServer } from './outage'

const { Pool, Client } = pg

/** A PostgreSQL server of its own. */
export async function openServer(connectionString: string, processName: string): Promise<Database> {
  // A server that has gone without a word is noticed.
  const options = {
    connectionString,
    connectionTimeoutMillis: 30_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
  }
  const pool = new Pool({ ...options, application_name: processName, max: 10 })
  // Transactions that wait for each other must not use up the connections of those who read.
  const writers = new Pool({ ...options, application_name: processName, max: 10 })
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

  return {
    shared: true,
    query: async <T extends Row>(sql: string, values: unknown[] = []) =>
      (await pool.query<T>(sql, values).catch(failed)).rows,
    run: async (script) => void (await pool.query(script).catch(failed)),
    hold: async () => heldConnection(await writers.connect().catch(failed), failed),
    listen,
    close: async () => {
      closed = true
      server.close()
      for (const listener of listeners.values()) await listener.end()
      await Promise.all([pool.end(), writers.end()])
    },
  }
}

function heldConnection(client: pg.PoolClient, failed: (error: Error) => never): HeldConnection {
  const lock = new KeyedLock()
  return {
    query: <T extends Row>(sql: string, values: unknown[] = []) =>
      lock.run([''], async () => (await client.query<T>(sql, values).catch(failed)).rows),
    release: (isBroken) => void lock.run([''], async () => client.release(isBroken)),
  }
}
