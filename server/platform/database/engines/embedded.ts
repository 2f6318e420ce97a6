import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { Turns } from '../../limits/turns'
import { atWork, carriedOn, requesterOf, type Work } from '../../limits/work'
import { blame } from '../../settings'
import type { Database, Row, Where } from './database'
import { DatabaseThread } from './thread'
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
  // All is in memory or near it. Without this a long list would be read and sorted for the sake of its first few.
  'random_page_cost=1',
  // Long documents are read in a quarter of the time that the usual way takes, and need a sixth more room.
  'default_toast_compression=lz4',
]
const startParams = settings.flatMap((setting) => ['-c', setting])

/** The thread has the next at hand. Whoever comes meanwhile waits for these alone. */
const mostUnderWay = 2

export async function openEmbedded({ folder, dump }: Pick<Where, 'folder' | 'dump'>): Promise<Database> {
  const thread = new DatabaseThread()
  try {
    await (folder ? openFolder(thread, folder, dump) : thread.open({ loadDataDir: dump, startParams }))
  } catch (error) {
    await thread.stop()
    return blame('DATA_DIR', folder && dirname(folder))(error as Error)
  }
  return embeddedDatabase(thread)
}

/** A new database gets its name when it is complete: half of one would never open again. */
async function openFolder(thread: DatabaseThread, folder: string, dump?: Blob): Promise<void> {
  if (!existsSync(folder) || !readdirSync(folder).length) {
    const unfinished = `${folder}.new`
    rmSync(unfinished, { recursive: true, force: true })
    await thread.open({ dataDir: unfinished, loadDataDir: dump, startParams })
    await thread.close()
    renameSync(unfinished, folder)
  }
  try {
    // Over what half a restored backup has left, the database would make a new one.
    statSync(join(folder, 'PG_VERSION'))
    await thread.open({ dataDir: folder, startParams })
  } catch (error) {
    const { message } = error as Error
    throw new Error(`la base de datos no se abre. Si está dañada, recupera una copia (${message})`, { cause: error })
  }
}

function embeddedDatabase(thread: DatabaseThread): Database {
  // There is one connection: a statement that did not wait its turn would run inside somebody's transaction.
  const turns = new Turns(mostUnderWay)
  let underWay = 0
  let isHeld = false

  function letNextAsk(): void {
    if (!isHeld && underWay < mostUnderWay) turns.next()?.()
  }

  /** Answers come in the order of asking. */
  const inTurn = <R>(work: Work, ask: () => Promise<R>) => new Promise<R>((resolve) => {
    turns.join(requesterOf(work), () => {
      underWay++
      resolve(ask().finally(() => {
        underWay--
        letNextAsk()
      }))
      letNextAsk()
    })
    letNextAsk()
  })

  const query = <T extends Row>(sql: string, values?: unknown[]) =>
    carriedOn((work) => inTurn(work, () => thread.query<T>(work, sql, values)))
  const run = (script: string) => carriedOn((work) => inTurn(work, () => thread.run(work, script)))
  const upkeep = new Upkeep({ query, run })
  thread.worked = (time) => upkeep.worked(time)

  return {
    query,
    run,
    shared: false,
    hold: () => carriedOn((work) => new Promise((resolve) => {
      turns.join(requesterOf(work), () => {
        isHeld = work.isAwaited = true
        resolve({
          query: (sql, values) => carriedOn((asking) => thread.query(asking, sql, values)),
          release() {
            isHeld = work.isAwaited = false
            letNextAsk()
          },
        })
      })
      letNextAsk()
    })),
    async write(planned) {
      const { sql, values } = planned.statement(false)
      await query(sql, values)
    },
    listen: async () => {},
    notify: async () => {},
    async close() {
      await upkeep.close()
      await inTurn(atWork(), () => thread.end())
    },
  }
}
