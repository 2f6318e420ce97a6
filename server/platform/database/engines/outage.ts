import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { DatabaseLost, type Row } from './database'

/** Hears of all failures between us and a server: the operator reads once that it has gone, and once of its return. */
export function watchServer(options: pg.ClientConfig) {
  let isLost = false
  /** What was connected while the server only read goes on reading only, also when that is over. */
  let hasOnlyRead = false
  const closing = new AbortController()

  async function isThere(): Promise<boolean> {
    try {
      const [row] = await askAnew<{ transaction_read_only: string }>(options, 'SHOW transaction_read_only')
      const onlyReads = row?.transaction_read_only !== 'off'
      if (!onlyReads && !hasOnlyRead) return true
      // The next look finds new connections in their place.
      if (!onlyReads) await askAnew(options, endOthers)
      hasOnlyRead = onlyReads
      return false
    } catch {
      return false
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

/** Asks on a connection that is made for it, and given up where nobody answers. */
export async function askAnew<T extends Row>(options: pg.ClientConfig, sql: string): Promise<T[]> {
  const patience = { connectionTimeoutMillis: 8000, query_timeout: 8000 }
  const client = new pg.Client({ ...options, ...patience }).on('error', () => {})
  try {
    await client.connect()
    return (await client.query<T>(sql)).rows
  } finally {
    void client.end()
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
