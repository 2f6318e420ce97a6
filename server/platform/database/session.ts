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
 * What one transaction writes at most, in characters. On the embedded database everybody else waits for it: about a
 * second for so much. Whatever is longer goes in parts.
 */
const mostWritten = 32 * 1024 * 1024
export function expectWritable(characters: number): void {
  if (characters > mostWritten) throw new Refusal('Es demasiado para guardarlo de una vez. Hazlo en varias veces.')
}

/** A transaction that is silent for so long waits for something that waits for it. */
const longestSilence = 20_000

/** A document as it was read. */
interface Known {
  version: number
  /** As JSON: whoever was given the document may have changed it. */
  text: string
  history?: History
}

/**
 * One piece of work on the database. Its writes wait for the commit, where they are one statement; only when it reads
 * after a write, or has to hold something, does it begin a transaction. What it changes is told after the commit.
 */
export class Session {
  private held?: Promise<HeldConnection>
  private planned = new Planned()
  private readonly known = new Map<string, Known>()
  private made: Change[] = []
  private readonly writes = new KeyedLock()
  /** Why the transaction cannot be committed: whoever catches the failure of a statement does not mend it. */
  private failure?: unknown
  private rollbacks = 0
  /** The characters of all values that the transaction has sent to the database. */
  written = 0
  private asking = 0
  private silence?: NodeJS.Timeout

  constructor(
    private readonly database: Database,
    private readonly changes: Changes,
    /** Whether the work may rely on what it has read, and run again if somebody else was quicker. */
    readonly isRepeatable = () => false,
  ) {}

  get isOpen(): boolean {
    return !!this.held || !this.planned.isEmpty
  }

  /** It has only read, so far or since its last commit. */
  get isAtRest(): boolean {
    return !this.isOpen && !this.failure && this.writes.isIdle
  }

  get hasFailed(): boolean {
    return !!this.failure
  }

  /** Whether there is more to store than before, but for marks and dates. What is owed goes again. */
  get hasGrown(): boolean {
    const sizes = [...this.made, ...this.planned.changes()].filter(({ collection }) => collection !== 'deliveries')
      .map(({ length, previous }) => length - (previous?.length ?? 0))
    return sizes.reduce((sum, size) => sum + size, 0) > mark * sizes.length
  }

  /** Reads, in the transaction if there is one. */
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

  /** Lets one write after the other do its work, however many are asked for at once. */
  write<R>(work: () => Promise<R>): Promise<R> {
    return this.writes.run([''], async () => {
      if (this.failure) throw this.failure
      return work()
    })
  }

  /** Runs a statement that writes or holds. To be called within a write. */
  async execute<T extends Row>(sql: string, values?: unknown[]): Promise<T[]> {
    this.known.clear()
    const connection = await this.open()
    return this.inside(() => this.send<T>(connection, sql, values))
  }

  /** For a change of one row that may fail without spoiling the transaction. To be called within a write. */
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

  /** Keeps a document that was read, so that it can be changed without being read again. */
  remember(collection: ServerCollection, id: string, document: Known): void {
    if (this.isRepeatable()) this.known.set(`${collection} ${id}`, document)
  }

  /** The document as it was read, or as it is going to be. */
  recall(collection: ServerCollection, id: string): PlannedWrite | undefined {
    const planned = this.planned.get(collection, id)
    const known = this.known.get(`${collection} ${id}`)
    if (planned || !known) return planned
    const document = JSON.parse(known.text) as Document
    return { change: new Change(collection, id, known.version, document, undefined, known.history) }
  }

  /** Has a document written at the commit at the latest. To be called within a write. */
  async plan(write: PlannedWrite): Promise<void> {
    const { change: { collection, id, version, history }, text } = write
    this.count(lengthOf(write))
    this.planned.set(write)
    // A read may have it written out before the commit.
    if (text !== undefined) this.known.set(`${collection} ${id}`, { version, text, history })
    if (this.planned.isFull) await this.open()
  }

  /** Whether the row was not there yet. Of repeatable work that is expected, and found out at the commit. */
  async insert(insertion: Insertion): Promise<boolean> {
    if (!this.isRepeatable()) return (await this.execute(insertion.sql, [`[${insertion.row}]`])).length > 0
    this.planned.add(insertion)
    return true
  }

  /** Keeps a change to be told after the commit. */
  changed(change: Change): void {
    this.made.push(change)
  }

  /** Waits until nobody else, in whichever process, holds the name, and holds it until the transaction ends. */
  lock(name: string): Promise<void> {
    return this.write(async () => {
      // On the embedded database a transaction is alone anyway.
      if (!this.database.shared) await this.open()
      else await this.execute('SELECT pg_advisory_xact_lock(hashtextextended($1, 0))', [name])
    })
  }

  commit(): Promise<void> {
    return this.writes.run([''], async () => {
      if (this.failure) throw this.failure
      if (!this.isOpen) return
      // What is planned is one statement, and needs no transaction around it. None must begin from here on.
      const connection = this.held && (await this.held)
      const planned = this.takePlanned()
      const { made } = this
      // Whoever changes one of these documents next asks for its turn later.
      const turn = this.changes.lock.acquire(made.map(({ id }) => id))
      try {
        if (!connection) await this.inside(() => this.database.write(planned))
        else await Promise.all([this.writeOut(planned, connection), this.inside(() => connection.query('COMMIT'))])
        this.end(connection)
      } catch (error) {
        void turn.then((end) => end())
        // The database may have committed before its answer was lost.
        if (error instanceof DatabaseLost && !(error instanceof NoConnection)) {
          this.changes.reload()
          this.changes.otherProcesses?.tell(made, false)
        }
        throw error
      }
      this.changes.otherProcesses?.tell(made)
      const end = await turn
      try {
        for (const [place, change] of made.entries()) {
          // To tell of thousands takes a while.
          if (place % 100 === 99) await tick()
          this.changes.publish(change)
        }
      } finally {
        end()
      }
    })
  }

  /** Undoes what was not committed. Whatever was begun beside the step that failed fails too, until `resume`. */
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
    this.silence = setTimeout(() => this.giveUp(), longestSilence).unref()
    // Whatever comes next fails with it.
    this.inside(() => connection.query('BEGIN')).catch(() => {})
    return connection
  }

  /** The connection of the transaction, with all that was planned on its way. */
  private async open(): Promise<HeldConnection> {
    // While one transaction ends, no other begins: nobody would end that.
    if (this.failure) throw this.failure
    const connection = await (this.held ??= this.begin())
    // What is sent next waits for it, and fails with it.
    this.writeOut(this.takePlanned(), connection).catch(() => {})
    return connection
  }

  /** What is planned so far, which nobody else can take any more. */
  private takePlanned(): Planned {
    const { planned } = this
    this.planned = new Planned()
    this.made.push(...planned.changes())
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
    this.asking++
    try {
      return await statement()
    } catch (error) {
      throw (this.failure ??= toldIfFull(error))
    } finally {
      this.asking--
      this.silence?.refresh()
    }
  }

  private giveUp(): void {
    if (this.asking) return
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
    clearTimeout(this.silence)
    this.held = this.silence = undefined
    this.planned = new Planned()
    this.known.clear()
    this.made = []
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
/** Somebody else has held it for longer than this was to wait. */
export const isHeld = hasCode('55P03')
/** Something that the work relied on has changed since. */
export const isConflict = hasCode(conflictCode)
