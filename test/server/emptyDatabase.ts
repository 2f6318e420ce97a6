import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'

/** Initialising an embedded database takes seconds: it is done once, and each test server starts from a copy. */
export default async function dumpEmptyDatabase(): Promise<() => void> {
  const database = await PGlite.create()
  const dump = await database.dumpDataDir('none')
  await database.close()
  const folder = mkdtempSync(join(tmpdir(), 'korvana-empty-'))
  const file = join(folder, 'database.tar')
  writeFileSync(file, await dump.bytes())
  process.env.TEST_EMPTY_DATABASE = file
  return () => rmSync(folder, { recursive: true, force: true })
}
