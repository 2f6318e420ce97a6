import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { KeyedLock } from '../keyedLock'
import { carriedOn, type Work } from '../limits/work'
import { Semaphore } from '../semaphore'
import { blame } from '../settings'
import type { Database, Queue, Row, Where } from './database'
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
]
const startParams = settings.flatMap((setting) => ['-c', setting])

/** So many statements are on their way at once: the thread has the next at hand, and few answers wait in memory. */
const mostUnderWay = 20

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
  const lock = new KeyedLock()
  const underWay = new Semaphore(mostUnderWay)

  /** The turn ends when the question is asked: answers come in the order of asking. */
  async function inTurn<R>(ask: () => Promise<R>): Promise<R> {
    const end = await lock.acquire([''])
    return underWay.run(() => {
      const answer = ask()
      end()
      return answer
    })
  }

  let count = 0
  /** Whoever asks much at once stands in line with two questions: what belongs together is mostly a pair. */
  const asked = <R>(ask: (work: Work) => Promise<R>) => carriedOn((work) =>
    lock.run([`${count++ % 2} for ${work.payer?.name}`], () => inTurn(() => ask(work))))
  const query = <T extends Row>(sql: string, values?: unknown[]) => asked((work) => thread.query<T>(work, sql, values))
  const run = (script: string) => asked((work) => thread.run(work, script))
  const upkeep = new Upkeep({ query, run })
  thread.worked = (time) => upkeep.worked(time)

  // Of each person one transaction stands in the queue, and of each queue the first in line with the readers.
  async function hold(queue: Queue = 'transactions') {
    const ends = await carriedOn(async ({ payer }) =>
      [await lock.acquire([`${queue} of ${payer?.name}`]), await lock.acquire([queue]), await lock.acquire([''])])
    return {
      query: <T extends Row>(sql: string, values?: unknown[]) =>
        carriedOn((work) => thread.query<T>(work, sql, values)),
      release: () => ends.forEach((end) => end()),
    }
  }

  return {
    query,
    run,
    shared: false,
    hold,
    write: (planned, queue = 'transactions') => carriedOn(async (work) => {
      const { sql, values } = planned.statement(false)
      const end = await lock.acquire([queue])
      await inTurn(() => {
        end()
        return thread.query(work, sql, values)
      })
    }),
    listen: async () => {},
    tell: async () => {},
    async close() {
      await upkeep.close()
      await inTurn(() => thread.end())
    },
  }
}
