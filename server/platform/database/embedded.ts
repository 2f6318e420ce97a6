import { PGlite } from '@electric-sql/pglite'
import { blame } from '../settings'
import type { Database, Row, Where } from './database'

export async function openEmbedded({ folder, dump }: Pick<Where, 'folder' | 'dump'>): Promise<Database> {
  // The usual 128 MB for pages that the system keeps anyway would be more than all the rest of the server.
  const startParams = [...PGlite.defaultStartParams, '-c', 'shared_buffers=32MB']
  const opening = PGlite.create({ dataDir: folder, loadDataDir: dump, startParams })
  return embeddedDatabase(await opening.catch(blame('DATA_DIR')))
}

function embeddedDatabase(database: PGlite): Database {
  function failed(error: { severity?: string; params?: unknown }): never {
    // What people store is nobody's business in a log.
    delete error.params
    if (error.severity !== 'PANIC') throw error
    // It has ended, for lack of space on the disk above all, and would leave every question without an answer.
    console.error('La base de datos se ha detenido:', error)
    process.exit(1)
  }

  return {
    shared: false,
    query: async <T extends Row>(sql: string, values: unknown[] = []) =>
      (await database.query<T>(sql, values).catch(failed)).rows,
    run: async (script) => void (await database.exec(script)),
    listen: async () => {},
    close: () => database.close(),
  }
}
