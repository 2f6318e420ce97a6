import type { Planned } from '../documents/planned'

export interface Row {
  [column: string]: unknown
}

/** A connection that is reserved for one transaction. */
export interface HeldConnection extends Pick<Database, 'query'> {
  release(isBroken?: boolean): void
}

/** The database server is unreachable or refuses connections. A retry succeeds once it is back. */
export class DatabaseLost extends Error {}
/** There was no connection, so the statement was not sent. */
export class NoConnection extends DatabaseLost {}

/** PostgreSQL, either embedded in this process or as a separate server. Both get the same SQL. */
export interface Database {
  query<T extends Row>(sql: string, values?: unknown[]): Promise<T[]>
  /** Runs several statements in one transaction. */
  run(script: string): Promise<void>
  /** Reserves a connection. On the embedded database, everybody else waits until it is released. */
  hold(): Promise<HeldConnection>
  /** Commits planned writes in a transaction of their own. */
  write(planned: Planned): Promise<void>
  /**
   * PostgreSQL's `LISTEN`. `heard` gets the payload of each `NOTIFY` on the channel, and an empty one when some may
   * have been missed. The embedded database has only one process, so nothing happens there.
   */
  listen(channel: string, heard: (payload: string) => void): Promise<void>
  notify(channel: string, payloads: string[]): Promise<void>
  /** True if other processes may use the database too. */
  readonly shared: boolean
  close(): Promise<void>
}

export interface Where {
  url?: string
  folder?: string
  /** The content of a new embedded database, which need not be initialised then. */
  dump?: Blob
  /** Identifies this process among all on the same database. */
  processName: string
}
