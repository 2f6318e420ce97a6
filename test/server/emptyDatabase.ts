import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { provide } from '../later'

const dumping = `
  const { parentPort } = require('node:worker_threads')
  import('@electric-sql/pglite').then(async ({ PGlite }) => {
    const database = await PGlite.create({ initDbStartParams: ['--wal-segsize=1'] })
    // Deletes the templates, which would be copied for each server: they are two thirds of the data.
    await database.exec('UPDATE pg_database SET datistemplate = false')
    for (const name of ['template0', 'template1']) await database.exec('DROP DATABASE ' + name)
    const dump = await database.dumpDataDir('none')
    await database.close()
    parentPort.postMessage(await dump.bytes())
  })`

/** Creates one empty embedded database, of which each test server gets a copy. Creating one takes seconds. */
export default function dumpEmptyDatabase(): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'korvana-empty-'))
  const file = join(folder, 'database.tar')
  process.env.TEST_EMPTY_DATABASE = file
  const worker = new Worker(dumping, { eval: true })
  worker.on('message', (dump: Uint8Array) => provide(file, dump))
  return async () => {
    await worker.terminate()
    rmSync(folder, { recursive: true, force: true })
  }
}
