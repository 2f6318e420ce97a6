import { readdir, rm } from 'node:fs/promises'
import { type FileCollectionName, fileCollectionNames } from '@/collections/files'
import { batchesOf } from '../database/batches'
import type { ServerCollection } from '../database/documents/types'
import { inGroups } from '../groups'
import type { Job } from '../jobs'
import type { Services } from '../services'
import { isDraft, pathOf, removeFiles } from './folder'

/** Deletes files that no record refers to: photos that were replaced or removed, and files of unsaved forms. */

/**
 * Milliseconds. Younger files stay, since a record may still refer to them later: a device keeps a draft for a month
 * and a call for weeks, and an upload may take a month.
 */
const spared = 90 * 24 * 60 * 60_000

export const sweepFiles: Job = {
  at: '10 2 * * 0',
  catchUpHours: 6 * 24,
  async run(services, due) {
    const end = due.getTime() - spared
    const unnamed = await filesBefore(services, new Date(end).toISOString())
    unnamed.delete(services.settings.LOGO_DEFAULT_ID)
    for (const collection of Object.keys(services.db) as ServerCollection[]) {
      if (!unnamed.size) break
      for await (const batch of batchesOf<string>(services, collection, `(doc - '_id')::text`)) {
        for (const { found } of batch) for (const word of found.match(possibleIds) ?? []) unnamed.delete(word)
      }
    }
    for (const name of fileCollectionNames) {
      const ids = [...unnamed].flatMap(([id, collection]) => (collection === name ? id : []))
      for (const group of inGroups(ids)) await removeFiles(services, name, group)
    }
    await removeDeletedBytes(services)
  },
}

/**
 * Matches everything that may be the id of a file, wherever it is in a document, so that no new field is forgotten.
 * PostgreSQL would take seconds to find it in a large document.
 */
export const possibleIds = /[\w-]{16,}/g

async function filesBefore(services: Services, end: string): Promise<Map<string, FileCollectionName>> {
  const files = new Map<string, FileCollectionName>()
  for (const name of fileCollectionNames) {
    for await (const batch of batchesOf<string | null>(services, name, `doc #>> '{meta,createdAt}'`)) {
      for (const { id, found } of batch) if (found && found < end) files.set(id, name)
    }
  }
  return files
}

/**
 * Deletes the bytes of deleted files and the drafts that a crash has left. If a draft is still being written, that
 * request fails, and the next one writes it again. Other bytes without a record stay: another database may refer to
 * them, if the operator tries PostgreSQL or looks at an old backup.
 */
async function removeDeletedBytes({ database, files, closing }: Services): Promise<void> {
  const idOf = (name: string) => name.split('.', 1)[0]!
  const among = 'WHERE id IN (SELECT jsonb_array_elements_text($1::jsonb))'
  // An id may be in use again.
  const used = [...fileCollectionNames, 'uploads'].map((collection) => `EXCEPT SELECT id FROM "${collection}" ${among}`)
  const deleted = `SELECT id FROM "formerFiles" ${among} ${used.join(' ')}`
  for (const names of inGroups(await readdir(files.directory), 500)) {
    closing.throwIfAborted()
    const rows = await database.query<{ id: string }>(deleted, [JSON.stringify(names.map(idOf))])
    const ids = new Set(rows.map(({ id }) => id))
    const left = names.filter((name) => ids.has(idOf(name)) || isDraft(name))
    for (const name of left) await rm(pathOf({ files }, name), { force: true })
  }
}
