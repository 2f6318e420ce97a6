import { setImmediate as tick } from 'node:timers/promises'
import { Refusal } from '@/both/platform/caller'
import { KeyedLock } from '../keyedLock'
import type { Change, Changes } from './changes'
import type { Database, HeldConnection, Queue, Row } from './database'
import { mark } from './size'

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

/**
 * One piece of work on the database. It reads like everybody until its first write, which begins a transaction; what
 * it changes is told when that is committed.
 */
export class Session {
  private held?: Promise<HeldConnection>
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
    private readonly queue?: Queue,
  ) {}

  get isOpen(): boolean {
    return !!this.held
  }

  /** It has only read, so far or since its last commit. */
  get isAtRest(): boolean {
    return !this.held && !this.failure && this.writes.isIdle
  }

  get hasFailed(): boolean {
    return !!this.failure
  }

  /** Whether there is more to store than before, but for marks and dates. What is owed goes again. */
  get hasGrown(): boolean {
    const sizes = this.made.filter(({ collection }) => collection !== 'deliveries')
      .map((change) => (change.text()?.length ?? 0) - (change.previous?.text()?.length ?? 0))
    return sizes.reduce((sum, size) => sum + size, 0) > mark * sizes.length
  }

  async query<T extends Row>(sql: string, values?: unknown[]): Promise<T[]> {
    const { rollbacks } = this
    // The transaction may end while this waits for it to begin.
    const connection = this.held && (await this.held.then(() => this.held))
    if (this.failure) throw this.failure
    const rows = await (connection
      ? this.inside(() => this.send<T>(connection, sql, values))
      : this.database.query<T>(sql, values))
    if (rollbacks !== this.rollbacks) throw new Undone()
    return rows
  }

  /** Runs the statements of one write in the transaction. Writes that are asked for at once go one by one. */
  write<R>(work: () => Promise<R>): Promise<R> {
    return this.writes.run([''], async () => {
      if (this.failure) throw this.failure
      await (this.held ??= this.begin())
      return work()
    })
  }

  /** Keeps a change to be told after the commit. */
  changed(change: Change): void {
    this.made.push(change)
  }

  /** For a statement that may fail without spoiling the transaction. To be called within a write. */
  async attempt<T extends Row>(sql: string, values: unknown[]): Promise<T[]> {
    await this.query('SAVEPOINT attempt')
    const connection = await this.held!
    return connection.query<T>(sql, values).catch(async (error: unknown) => {
      if (!isUniqueViolation(error)) throw (this.failure = error)
      await this.query('ROLLBACK TO attempt')
      throw error
    })
  }

  /** Waits until nobody else, in whichever process, holds the name, and holds it until the transaction ends. */
  lock(name: string): Promise<void> {
    return this.write(async () => {
      // On the embedded database a transaction is alone anyway.
      if (this.database.shared) await this.query('SELECT pg_advisory_xact_lock(hashtextextended($1, 0))', [name])
    })
  }

  commit(): Promise<void> {
    return this.writes.run([''], async () => {
      if (this.failure) throw this.failure
      if (!this.held) return
      const connection = await this.held
      const { made } = this
      // The rows are still ours, so turns are taken in the order of the versions.
      await this.changes.lock.run(made.map(({ id }) => id), async () => {
        await this.inside(() => connection.query('COMMIT')).catch((error: unknown) => {
          // The database may have committed before its answer was lost.
          this.changes.reload()
          throw error
        })
        this.end(connection)
        for (const [place, change] of made.entries()) {
          // To tell of thousands takes a while.
          if (place % 100 === 99) await tick()
          this.changes.publish(change)
        }
      })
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

  private async begin(): Promise<HeldConnection> {
    try {
      const connection = await this.database.hold(this.queue)
      await connection.query('BEGIN').catch((error: unknown) => {
        connection.release(true)
        throw error
      })
      this.silence = setTimeout(() => this.giveUp(), longestSilence).unref()
      return connection
    } catch (error) {
      throw (this.failure = error)
    }
  }

  private async send<T extends Row>(connection: HeldConnection, sql: string, values: unknown[] = []): Promise<T[]> {
    for (const value of values) if (typeof value === 'string') this.written += value.length
    expectWritable(this.written)
    return connection.query<T>(sql, values)
  }

  private async inside<R>(statement: () => Promise<R>): Promise<R> {
    this.asking++
    try {
      return await statement()
    } catch (error) {
      throw (this.failure ??= error)
    } finally {
      this.asking--
      this.silence?.refresh()
    }
  }

  private giveUp(): void {
    if (this.asking) return
    this.failure ??= new Error('A transaction has waited for something outside it')
    void this.abandon()
  }

  private async abandon(): Promise<void> {
    const held = this.held
    this.held = undefined
    const connection = await held?.catch(() => undefined)
    if (connection) this.end(connection, await connection.query('ROLLBACK').then(() => false, () => true))
  }

  private end(connection: HeldConnection, isBroken = false): void {
    clearTimeout(this.silence)
    this.held = this.silence = undefined
    this.made = []
    this.written = 0
    connection.release(isBroken)
  }
}

class Undone extends Error {
  override message = 'The work that this belongs to has failed'
}

const hasCode = (code: string) => (error: unknown) => error instanceof Error && 'code' in error && error.code === code

export const isUniqueViolation = hasCode('23505')
export const isDeadlock = hasCode('40P01')
