import type { PGlite } from '@electric-sql/pglite'
import type pg from 'pg'

export interface Row {
  [column: string]: unknown
}

/** One SQL for both: PostgreSQL embedded in this process, or a server of its own. */
export interface Database {
  query<T extends Row>(sql: string, values?: unknown[]): Promise<T[]>
  /** Runs several statements as one. */
  run(script: string): Promise<void>
  /** Tells of each notice that another process sends on the channel; the embedded database has no other process. */
  listen(channel: string, heard: (payload: string) => void): Promise<void>
  readonly shared: boolean
  close(): Promise<void>
}

export interface Where {
  url?: string
  folder?: string
  /** How this process is told from others on the same database. */
  processName: string
}

/** Opens the database of `url`, or the embedded one in `folder`; without a folder it lives in memory only. */
export async function openDatabase({ url, folder, processName }: Where): Promise<Database> {
  if (url) return serverDatabase((await import('pg')).default, url, processName)
  const { PGlite } = await import('@electric-sql/pglite')
  return embeddedDatabase(await PGlite.create(folder ? { dataDir: folder } : {}))
}

function embeddedDatabase(database: PGlite): Database {
  return {
    shared: false,
    query: async <T extends Row>(sql: string, values: unknown[] = []) => (await database.query<T>(sql, values)).rows,
    run: async (script) => void (await database.exec(script)),
    listen: async () => {},
    close: () => database.close(),
  }
}

async function serverDatabase({ Pool, Client }: typeof pg, connectionString: string, processName: string): Promise<Database> {
  const pool = new Pool({ connectionString, application_name: processName, max: 10 })
  pool.on('error', (error) => console.error('Base de datos:', error.message))
  await pool.query('SELECT 1')
  let closed = false
  let listener: pg.Client | undefined

  async function listen(channel: string, heard: (payload: string) => void): Promise<void> {
    const client = new Client({ connectionString })
    client.on('notification', ({ payload }) => heard(payload ?? ''))
    client.on('error', (error) => console.error('Base de datos:', error.message))
    client.on('end', () => {
      if (!closed) setTimeout(() => listen(channel, heard).catch(() => client.emit('end')), 1000)
    })
    await client.connect()
    await client.query(`LISTEN ${channel}`)
    listener = client
    // What happened while nobody listened is unknown.
    heard('')
  }

  return {
    shared: true,
    query: async <T extends Row>(sql: string, values: unknown[] = []) => (await pool.query<T>(sql, values)).rows,
    run: async (script) => void (await pool.query(script)),
    listen,
    close: async () => {
      closed = true
      await listener?.end()
      await pool.end()
    },
  }
}
