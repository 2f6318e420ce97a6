import type { Planned } from '../documents/planned'

export interface Row {
  [column: string]: unknown
}

/** A connection that one transaction has for itself. */
export interface HeldConnection extends Pick<Database, 'query'> {
  release(isBroken?: boolean): void
}

/** The database server has gone, or lets nobody in. Whoever waits long enough finds it again. */
export class DatabaseLost extends Error {}
/** It was not even asked. */
export class NoConnection extends DatabaseLost {}

/** One SQL for both: PostgreSQL embedded in this process, or a server of its own. */
export interface Database {
  query<T extends Row>(sql: string, values?: unknown[]): Promise<T[]>
  /** Runs several statements as one. */
  run(script: string): Promise<void>
  /** On the embedded database everybody else waits until the connection is released. */
  hold(): Promise<HeldConnection>
  /** A transaction that only writes. */
  write(planned: Planned): Promise<void>
  /**
   * PostgreSQL's `LISTEN` and `NOTIFY`: gives each payload that a process sends on the channel, and an empty one where
   * some may have been missed. The embedded database has one process only.
   */
  listen(channel: string, heard: (payload: string) => void): Promise<void>
  notify(channel: string, payloads: string[]): Promise<void>
  /** Other processes may work on it too. */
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
