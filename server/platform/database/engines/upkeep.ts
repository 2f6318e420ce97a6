import { report } from '../../report'
import type { Database } from './database'

/** The maintenance that a database server does by itself, and the embedded database only when it is told to. */

/** Milliseconds of work between two checks for chores. */
const workBetweenLooks = 250

/** `VACUUM` for tables with many dead rows (large values have tables of their own), and `CHECKPOINT` for a long log. */
const choresSql = `
  SELECT 'VACUUM (TRUNCATE false, PROCESS_TOAST false) ' || oid::regclass AS chore FROM pg_class
  WHERE relkind IN ('r', 't')
    AND (pg_stat_get_dead_tuples(oid) > 1000 + pg_stat_get_live_tuples(oid) / 10 OR age(relfrozenxid) > 200000000)
  UNION ALL
  SELECT 'CHECKPOINT' FROM pg_control_checkpoint() WHERE pg_current_wal_insert_lsn() - redo_lsn > 16 * 1024 * 1024`

export class Upkeep {
  private sinceLastLook = 0
  private tidying?: Promise<void>
  private isClosed = false

  /** Chores run one by one, and wait for their turn at `database` like all other statements. */
  constructor(private readonly database: Pick<Database, 'query' | 'run'>) {}

  /** Called with the milliseconds that each statement has taken. */
  worked(time: number): void {
    this.sinceLastLook += time
    if (this.sinceLastLook > workBetweenLooks && !this.isClosed) this.tidying ??= this.tidy()
  }

  async close(): Promise<void> {
    this.isClosed = true
    await this.tidying
  }

  private async tidy(): Promise<void> {
    try {
      await this.database.run('SELECT pg_stat_force_next_flush()')
      for (const { chore } of await this.database.query<{ chore: string }>(choresSql)) await this.database.run(chore)
    } catch (error) {
      report('Mantenimiento de la base de datos', error)
    }
    this.sinceLastLook = 0
    this.tidying = undefined
  }
}
