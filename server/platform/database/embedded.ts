import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { KeyedLock } from '../keyedLock'
import { report } from '../report'
import { blame } from '../settings'
import { carriedOn, goOn } from '../work'
import { commitAlone } from './commits'
import type { Database, Queue, Row, Where } from './database'
import { type Failure, hasEnded, statementsOf } from './statements'
import { Upkeep } from './upkeep'

const settings = [
  // The usual 128 MB for pages that the system keeps anyway would be more than all the rest of the server.
  'shared_buffers=32MB',
  'min_wal_size=32MB',
  'max_wal_size=48MB',
  // To fill each new file of the log with zeros would hold up everybody.
  'wal_init_zero=off',
  // A table of few large documents looks cheap to read through, but each of them would be unpacked.
  'enable_seqscan=off',
]
const startParams = [...PGlite.defaultStartParams, ...settings.flatMap((setting) => ['-c', setting])]

export async function openEmbedded({ folder, dump }: Pick<Where, 'folder' | 'dump'>): Promise<Database> {
  const opening = folder ? openFolder(folder, dump) : PGlite.create({ loadDataDir: dump, startParams })
  return embeddedDatabase(await opening.catch(blame('DATA_DIR', folder && dirname(folder))))
}

/** A new database gets its name when it is complete: half of one would never open again. */
async function openFolder(folder: string, dump?: Blob): Promise<PGlite> {
  if (!existsSync(folder) || !readdirSync(folder).length) {
    const unfinished = `${folder}.new`
    rmSync(unfinished, { recursive: true, force: true })
    await (await PGlite.create({ dataDir: unfinished, loadDataDir: dump, startParams })).close()
    renameSync(unfinished, folder)
  }
  return PGlite.create({ dataDir: folder, startParams })
}

function embeddedDatabase(database: PGlite): Database {
  function failed(error: Failure): never {
    // What people store is nobody's business in a log.
    delete error.params
    if (!hasEnded(error)) throw error
    // It has ended, for lack of space on the disk above all, and would leave every question without an answer.
    report('La base de datos se ha detenido', error)
    process.exit(1)
  }

  const statements = statementsOf(database)
  /**
   * A statement takes the thread's time, for whoever has asked for it. With many at once, he stands in line with one of
   * them.
   */
  const run = <R>(line: KeyedLock, statement: () => Promise<R>) => carriedOn((work) => {
    const inTurn = () => line.run([''], () => upkeep.run(() => goOn(work).then(statement)).catch(failed))
    return line.run([`for ${work.payer?.name}`], inTurn)
  })
  const queryIn = (line: KeyedLock) => <T extends Row>(sql: string, values?: unknown[]) =>
    run(line, () => statements.query<T>(sql, values))
  // There is one connection: a statement that did not wait its turn would run inside somebody's transaction.
  const lock = new KeyedLock()
  const inTurn: Pick<Database, 'query' | 'run'> = {
    query: queryIn(lock),
    run: (script) => run(lock, () => statements.run(script)),
  }
  const upkeep = new Upkeep(inTurn)

  // Only the first of each queue stands in line with the readers, however many are behind it.
  async function hold(queue: Queue = 'transactions') {
    const ends = await carriedOn(async () => [await lock.acquire([queue]), await lock.acquire([''])])
    // Statements that a transaction asks for at once take turns too, or one would get the rows of another.
    return { query: queryIn(new KeyedLock()), release: () => ends.forEach((end) => end()) }
  }

  return {
    ...inTurn,
    shared: false,
    hold,
    write: (planned, queue) => commitAlone(() => hold(queue), planned, false),
    listen: async () => {},
    tell: async () => {},
    async close() {
      await upkeep.close()
      await lock.run([''], () => database.close())
    },
  }
}
