import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { syncFile } from '../../dataFolder'
import { queueNumberOf, Turns } from '../../limits/turns'
import { atWork, Requester, requesterOf, resumeAfter, type Work } from '../../limits/work'
import { blame, SettingsError } from '../../settings'
import { longestShared, mostTogether } from './commits'
import type { Database, Row, Where } from './database'
import { DatabaseThread } from './thread'
import { Upkeep } from './upkeep'

const settings = [
  // PGlite switches it off, and ignores the usual method.
  'fsync=on',
  'wal_sync_method=fsync',
  // The default of 128 MB is more than the rest of the server needs, and the system caches these pages anyway.
  'shared_buffers=32MB',
  'min_wal_size=32MB',
  'max_wal_size=48MB',
  // Filling each new log file with zeros would block everybody.
  'wal_init_zero=off',
  // To the planner, a table with few large documents looks cheap to scan, but each of them has to be decompressed.
  'enable_seqscan=off',
  // Data are in memory or near it. With the default, a long list would be read and sorted for its first few entries.
  'random_page_cost=1',
  // Reads long documents in a quarter of the time, but needs a sixth more space.
  'default_toast_compression=lz4',
]
const startParams = settings.flatMap((setting) => ['-c', setting])

/** Waits until all earlier commits are on the disk. No statement only waits: this one also logs an empty message. */
const syncSql = `SELECT pg_logical_emit_message(false, '', '', true)`

/**
 * The work to which shared syncs are charged. A writer who paid for all would soon be in another queue than the others,
 * and share no more syncs with them.
 */
const disk: Work = { name: 'disco', requester: new Requester('disco') }

/** Turns in the thread: one runs, and the next is ready. A newcomer who is first in turn waits only for these. */
const mostUnderWay = 2

interface Write {
  work: Work
  sql: string
  values: unknown[]
  settle(written: Promise<unknown>): void
}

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

/** Opens the database. A new one has another name until it is complete, since half of one would never open. */
async function openFolder(thread: DatabaseThread, folder: string, dump?: Blob): Promise<void> {
  if (!existsSync(folder) || !readdirSync(folder).length) {
    // The data are in PostgreSQL, or lost. An empty database would sign out everybody who opens Korvana. With
    // `SECRET_KEY` there is no `secret.key`, but `npm run move` leaves the former database.
    if (existsSync(join(dirname(folder), 'secret.key')) || existsSync(`${folder}.old`)) {
      throw new SettingsError(`Falta la base de datos en ${folder}. Si está en PostgreSQL, indica DATABASE_URL; `
        + 'si no, recupérala de una copia de seguridad. Para empezar de cero, indica otra carpeta en DATA_DIR.')
    }
    const unfinished = `${folder}.new`
    rmSync(unfinished, { recursive: true, force: true })
    await thread.open({ dataDir: unfinished, loadDataDir: dump, startParams })
    await thread.close()
    for (const entry of readdirSync(unfinished, { recursive: true, withFileTypes: true })) {
      if (entry.isFile()) await syncFile(join(entry.parentPath, entry.name))
    }
    renameSync(unfinished, folder)
    // After a power cut, btrfs would bring back the former name. Windows cannot sync folders.
    await syncFile(dirname(folder), 'r').catch(() => {})
  }
  try {
    // If a backup was restored only in part, PGlite would create a new database over it.
    statSync(join(folder, 'PG_VERSION'))
    await thread.open({ dataDir: folder, startParams })
  } catch (error) {
    const { message } = error as Error
    throw new Error(`la base de datos no se abre. Si está dañada, recupera una copia (${message})`, { cause: error })
  }
}

function embeddedDatabase(thread: DatabaseThread): Database {
  // There is only one connection: a statement out of turn would run inside somebody's transaction.
  const turns = new Turns(mostUnderWay)
  let underWay = 0
  let isHeld = false

  function letNextAsk(): void {
    if (!isHeld && underWay < mostUnderWay) turns.next()?.()
  }

  /** Sends a statement when it is its turn. The thread answers in the same order. */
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
    resumeAfter((work) => inTurn(work, () => thread.query<T>(work, sql, values)))
  const run = (script: string) => resumeAfter((work) => inTurn(work, () => thread.run(work, script)))

  /** The short writes that wait for their turn, by queue. */
  const waiting = new Map<number, Write[]>()
  /**
   * Group commit: writes that wait in the same queue take one turn, and wait for the disk only once. Nothing runs in
   * between, so nobody reads what a power cut could still undo.
   */
  const writeTogether = (sql: string, values: unknown[]) => resumeAfter((work) => new Promise((settle) => {
    const requester = requesterOf(work)
    const queue = queueNumberOf(requester)
    const write = { work, sql: `${sql}, set_config('synchronous_commit', 'off', true)`, values, settle }
    const others = waiting.get(queue)
    if (others && others.length < mostTogether) return void others.push(write)
    const writes: Write[] = [write]
    waiting.set(queue, writes)
    void inTurn({ ...work, requester: requester.forOthers() }, () => {
      waiting.delete(queue)
      const written = writes.map((each) => thread.query(each.work, each.sql, each.values))
      const synced = thread.query(disk, syncSql)
      writes.forEach((each, place) => each.settle(Promise.all([written[place], synced])))
      return Promise.allSettled([synced])
    })
  }))

  const upkeep = new Upkeep({ query, run })
  thread.worked = (time) => upkeep.worked(time)

  return {
    query,
    run,
    shared: false,
    hold: () => resumeAfter((work) => new Promise((resolve) => {
      turns.join(requesterOf(work), () => {
        isHeld = work.isAwaited = true
        resolve({
          query: (sql, values) => resumeAfter((asking) => thread.query(asking, sql, values)),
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
      await (planned.length > longestShared ? query : writeTogether)(sql, values)
    },
    listen: async () => {},
    notify: async () => {},
    async close() {
      await upkeep.close()
      await inTurn(atWork(), () => thread.end())
    },
  }
}
