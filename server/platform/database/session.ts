import { setImmediate as tick } from 'node:timers/promises'
import { Refusal } from '@/both/platform/caller'
import type { Document } from '@/collections/types'
import { toldIfFull } from '../diskSpace'
import { KeyedLock } from '../keyedLock'
import { Change, type Changes } from './documents/changes'
import type { History } from './documents/history'
import { conflictCode, type Insertion, lengthOf, Planned, type PlannedWrite } from './documents/planned'
import { mark } from './documents/size'
import type { ServerCollection } from './documents/types'
import { type Database, DatabaseLost, type HeldConnection, NoConnection, type Row } from './engines/database'

/**
 * Characters that one transaction may write. On the embedded database everybody else waits for it, about a second for
 * this much. Longer work has to be split.
 */
const mostWritten = 32 * 1024 * 1024
export function expectWritable(characters: number): void {
  if (characters > mostWritten) throw new Refusal('Es demasiado para guardarlo de una vez. Hazlo en varias veces.')
}

/** Milliseconds. A transaction that is silent for longer must be in a deadlock with something outside the database. */
const longestSilence = 20_000

/** A document as it was read. */
interface Known {
  version: number
  /** As JSON, since the code that has received the document may have changed it. */
  text: string
  history?: History
}

/**
 * The reads and writes of one unit of work. Writes are collected and sent as one statement at the commit. A transaction
 * begins only if the work reads after a write, or needs a lock. Changes are published after the commit.
 */
export class Session {
  private held?: Promise<HeldConnection>
  private planned = new Planned()
  private readonly known = new Map<string, Known>()
  private unpublished: Change[] = []
  private readonly writes = new KeyedLock()
  /** Why the transaction cannot be committed any more, even if the work has caught the error. */
  private failure?: unknown
  private rollbacks = 0
  /** Characters that the transaction has sent to the database. */
  written = 0
  private runningStatements = 0
  private silenceTimer?: NodeJS.Timeout

  constructor(
    private readonly database: Database,
    private readonly changes: Changes,
    /** True if optimistic locking is possible: the work can be repeated if somebody else was faster. */
    readonly isRepeatable = () => false,
  ) {}

  get isOpen(): boolean {
    return !!this.held || !this.planned.isEmpty
  }

  /** True if nothing was written since the last commit. */
  get isAtRest(): boolean {
    return !this.isOpen && !this.failure && this.writes.isIdle
  }

  get hasFailed(): boolean {
    return !!this.failure
  }

  /** True if the changes need more space, apart from marks and dates. Deliveries do not count: they are temporary. */
  get hasGrown(): boolean {
    const sizes = [...this.unpublished, ...this.planned.changes()]
      .filter(({ collection }) => collection !== 'deliveries')
      .map(({ length, previous }) => length - (previous?.length ?? 0))
    return sizes.reduce((sum, size) => sum + size, 0) > mark * sizes.length
  }

  /** Runs a query, in the transaction if there is one. */
  async query<T extends Row>(sql: string, values?: unknown[]): Promise<T[]> {
    const { rollbacks } = this
    const connection = this.isOpen ? await this.open() : undefined
    if (this.failure) throw this.failure
    // The transaction may have ended while this waited for it to begin.
    const rows = await (connection && this.held
      ? this.inside(() => this.send<T>(connection, sql, values))
      : this.database.query<T>(sql, values))
    if (rollbacks !== this.rollbacks) throw new Undone()
    return rows
  }

  /** Runs one write after the other, even if several are started at once. */
  write<R>(work: () => Promise<R>): Promise<R> {
    return this.writes.run([''], async () => {
      if (this.failure) throw this.failure
      return work()
    })
  }

  /** Runs a statement that writes or locks. Only to be called within `write`. */
  async execute<T extends Row>(sql: string, values?: unknown[]): Promise<T[]> {
    this.known.clear()
    const connection = await this.open()
    return this.inside(() => this.send<T>(connection, sql, values))
  }

  /** Changes one row, and keeps the transaction usable if a unique value is taken. Only to be called within `write`. */
  async attempt(sql: string, values: unknown[]): Promise<void> {
    await this.execute('SAVEPOINT attempt')
    const connection = await this.held!
    const rows = await connection.query(sql, values).catch(async (error: unknown) => {
      if (!isUniqueViolation(error)) throw (this.failure = error)
      await this.execute('ROLLBACK TO attempt')
      throw error
    })
    if (!rows.length) throw (this.failure = new Conflict())
  }

  /** Remembers a document that was read, so that it can be changed without being read again. */
  remember(collection: ServerCollection, id: string, document: Known): void {
    if (this.isRepeatable()) this.known.set(`${collection} ${id}`, document)
  }

  /** Returns the document as it is planned to be written, or as it was read. */
  recall(collection: ServerCollection, id: string): PlannedWrite | undefined {
    const planned = this.planned.get(collection, id)
    const known = this.known.get(`${collection} ${id}`)
    if (planned || !known) return planned
    const document = JSON.parse(known.text) as Document
    return { change: new Change(collection, id, known.version, document, undefined, known.history) }
  }

  /** Plans a write, which is sent at the commit or earlier. Only to be called within `write`. */
  async plan(write: PlannedWrite): Promise<void> {
    const { change: { collection, id, version, history }, text } = write
    this.count(lengthOf(write))
    this.planned.set(write)
    // Remembered, because a read may send the planned write before the commit.
    if (text !== undefined) this.known.set(`${collection} ${id}`, { version, text, history })
    if (this.planned.isFull) await this.open()
  }

  /** False if the row exists already. Repeatable work assumes that it does not, and finds out at the commit. */
  async insert(insertion: Insertion): Promise<boolean> {
    if (!this.isRepeatable()) return (await this.execute(insertion.sql, [`[${insertion.row}]`])).length > 0
    this.planned.add(insertion)
    return true
  }

  /** Adds a change to be published after the commit. */
  addChange(change: Change): void {
    this.unpublished.push(change)
  }

  /** Takes an advisory lock for all processes, until the transaction ends. */
  lock(name: string): Promise<void> {
    return this.write(async () => {
      // On the embedded database, no other transaction runs at the same time.
      if (!this.database.shared) await this.open()
      else await this.execute('SELECT pg_advisory_xact_lock(hashtextextended($1, 0))', [name])
    })
  }

  commit(): Promise<void> {
    return this.writes.run([''], async () => {
      if (this.failure) throw this.failure
      if (!this.isOpen) return
      // Planned writes alone are one statement, and need no transaction. None may begin from here on.
      const connection = this.held && (await this.held)
      const planned = this.takePlanned()
      const { unpublished } = this
      // Taken before the commit, so that the next change of these documents is published after this one.
      const turn = this.changes.lock.acquire(unpublished.map(({ id }) => id))
      try {
        if (!connection) await this.inside(() => this.database.write(planned))
        else await Promise.all([this.writeOut(planned, connection), this.inside(() => connection.query('COMMIT'))])
        this.end(connection)
      } catch (error) {
        void turn.then((end) => end())
        // The commit may have taken effect before its answer was lost.
        if (error instanceof DatabaseLost && !(error instanceof NoConnection)) {
          this.changes.reload()
          this.changes.otherProcesses?.tell(unpublished, false)
        }
        throw error
      }
      this.changes.otherProcesses?.tell(unpublished)
      const end = await turn
      try {
        for (const [place, change] of unpublished.entries()) {
          // Publishing thousands of changes takes a while, so others get their turn.
          if (place % 100 === 99) await tick()
          this.changes.publish(change)
        }
      } finally {
        end()
      }
    })
  }

  /** Rolls back what was not committed. Other parts of the failed work are refused until `resume`. */
  async rollback(): Promise<void> {
    this.failure ??= new Undone()
    this.rollbacks++
    await this.writes.run([''], () => this.abandon())
  }

  async resume(): Promise<void> {
    await tick()
    this.failure = undefined
  }

  private async connect(): Promise<HeldConnection> {
    try {
      return await this.database.hold()
    } catch (error) {
      throw (this.failure = error)
    }
  }

  private async begin(): Promise<HeldConnection> {
    const connection = await this.connect()
    this.silenceTimer = setTimeout(() => this.giveUp(), longestSilence).unref()
    // If this fails, the next statement fails too.
    this.inside(() => connection.query('BEGIN')).catch(() => {})
    return connection
  }

  /** Returns the connection of the transaction, on which the planned writes are sent first. */
  private async open(): Promise<HeldConnection> {
    // During a rollback no transaction may begin, since nobody would end it.
    if (this.failure) throw this.failure
    const connection = await (this.held ??= this.begin())
    // Later statements on this connection wait for these writes, and fail with them.
    this.writeOut(this.takePlanned(), connection).catch(() => {})
    return connection
  }

  /** Takes the planned writes, so that they are sent only once. */
  private takePlanned(): Planned {
    const { planned } = this
    this.planned = new Planned()
    this.unpublished.push(...planned.changes())
    return planned
  }

  private async writeOut(planned: Planned, connection: HeldConnection): Promise<void> {
    if (planned.isEmpty) return
    const { sql, values } = planned.statement(this.database.shared)
    await this.inside(() => connection.query(sql, values))
  }

  private async send<T extends Row>(connection: HeldConnection, sql: string, values: unknown[] = []): Promise<T[]> {
    for (const value of values) if (typeof value === 'string') this.count(value.length)
    return connection.query<T>(sql, values)
  }

  private count(characters: number): void {
    this.written += characters
    expectWritable(this.written)
  }

  private async inside<R>(statement: () => Promise<R>): Promise<R> {
    this.runningStatements++
    try {
      return await statement()
    } catch (error) {
      throw (this.failure ??= toldIfFull(error))
    } finally {
      this.runningStatements--
      this.silenceTimer?.refresh()
    }
  }

  private giveUp(): void {
    if (this.runningStatements) return
    this.failure ??= new Error('A transaction has waited for something outside it')
    void this.rollback()
  }

  private async abandon(): Promise<void> {
    const held = this.held
    this.held = undefined
    const connection = await held?.catch(() => undefined)
    this.end(connection, connection && (await connection.query('ROLLBACK').then(() => false, () => true)))
  }

  private end(connection?: HeldConnection, isBroken = false): void {
    clearTimeout(this.silenceTimer)
    this.held = this.silenceTimer = undefined
    this.planned = new Planned()
    this.known.clear()
    this.unpublished = []
    this.written = 0
    connection?.release(isBroken)
  }
}

class Conflict extends Error {
  readonly code = conflictCode
}

class Undone extends Error {
  override message = 'The work that this belongs to has failed'
}

const hasCode = (code: string) => (error: unknown) => error instanceof Error && 'code' in error && error.code === code

export const isUniqueViolation = hasCode('23505')
export const isDeadlock = hasCode('40P01')
/** True for a lock timeout: somebody else has held the lock for too long. */
export const isLockTimeout = hasCode('55P03')
/** True if optimistic locking has failed: something that the work has read was changed. */
export const isConflict = hasCode(conflictCode)
