import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { DatabaseLost } from './database'

/** Hears of all failures between us and a server: the operator reads once that it has gone, and once of its return. */
export function watchServer(options: pg.ClientConfig) {
  let isLost = false
  /** What was connected while the server only read goes on reading only, also when that is over. */
  let hasOnlyRead = false
  const closing = new AbortController()

  async function isThere(): Promise<boolean> {
    const client = new pg.Client(options).on('error', () => {})
    try {
      await client.connect()
      const { rows } = await client.query<{ transaction_read_only: string }>('SHOW transaction_read_only')
      if (rows[0]?.transaction_read_only !== 'off') {
        hasOnlyRead = true
        return false
      }
      if (!hasOnlyRead) return true
      // The next look finds new connections in their place.
      await client.query(endOthers)
      hasOnlyRead = false
      return false
    } catch {
      return false
    } finally {
      void client.end()
    }
  }

  async function awaitReturn(): Promise<void> {
    do await pause(1000, undefined, { ref: false })
    while (!closing.signal.aborted && !(await isThere()))
    isLost = false
    if (!closing.signal.aborted) console.log('La base de datos vuelve a responder.')
  }

  /** What a lost server makes fail is a `DatabaseLost`. */
  function noted(error: NodeJS.ErrnoException): Error {
    if (!isOfConnection(error)) return error
    if (error.code === readOnly) hasOnlyRead = true
    // Refused by each of several addresses, it has no message.
    const reason = error.message || error.code
    if (!isLost && !closing.signal.aborted) {
      isLost = true
      console.error(`La base de datos no responde: comprueba PostgreSQL. Korvana espera a que vuelva. (${reason})`)
      void awaitReturn()
    }
    return Object.assign(new DatabaseLost(reason), { code: error.code })
  }

  return {
    noted,
    failed(error: Error): never {
      throw noted(error)
    },
    close: () => closing.abort(),
  }
}

/** It is a standby that has not taken over yet, or its host has closed it for being full. */
const readOnly = '25006'

/** The server ends a connection with a fatal error; all others are about a statement. */
const isOfConnection = (error: Error) =>
  error instanceof pg.DatabaseError
    ? error.severity === 'FATAL' || error.code === readOnly
    : 'syscall' in error || error instanceof AggregateError || /connect|not queryable/i.test(error.message)

/** Of this process, by its name. */
const endOthers = `SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE pid <> pg_backend_pid()
  AND datname = current_database() AND usename = current_user
  AND application_name = current_setting('application_name')`
