import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { DatabaseLost, type Row } from './database'

/** Watches for the loss of a database server. The operator reads once that it is gone, and once that it is back. */
export function watchServer(options: pg.ClientConfig) {
  let isLost = false
  /** True once the server was read-only. Connections from that time stay read-only, even when the server is not. */
  let hasOnlyRead = false
  const closing = new AbortController()

  async function isThere(): Promise<boolean> {
    try {
      const [row] = await askAnew<{ transaction_read_only: string }>(options, 'SHOW transaction_read_only')
      const onlyReads = row?.transaction_read_only !== 'off'
      if (!onlyReads && !hasOnlyRead) return true
      // Closes the old connections. The next check then succeeds with new ones.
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

  /** Turns the error of a lost connection into a `DatabaseLost`, and starts to wait for the server. */
  function noted(error: NodeJS.ErrnoException): Error {
    if (!isOfConnection(error)) return error
    if (error.code === readOnly) hasOnlyRead = true
    // If several addresses have refused the connection, the error has no message.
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

/** Runs a query on a new connection, with a timeout. */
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

/** The error code of a read-only server: a standby before its takeover, or a full one that its host has restricted. */
const readOnly = '25006'

/** True for errors of the connection, which PostgreSQL reports as fatal. All others are about a statement. */
const isOfConnection = (error: Error) =>
  error instanceof pg.DatabaseError
    ? error.severity === 'FATAL' || error.code === readOnly
    : 'syscall' in error || error instanceof AggregateError || /connect|not queryable/i.test(error.message)

/** Closes all other connections of this process, which have its name. */
const endOthers = `SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE pid <> pg_backend_pid()
  AND datname = current_database() AND usename = current_user
  AND application_name = current_setting('application_name')`
