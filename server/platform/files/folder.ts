import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { FileStore } from '@tus/file-store'
import { Upload } from '@tus/server'
import { oneOf } from '@/both/platform/selector'
import type { FileCollectionName, StoredFile } from '@/collections/files'
import type { ServerStore, ServerStored } from '../database/store'
import { syncFile } from '../dataFolder'
import { resumeAfter } from '../limits/work'
import type { Services } from '../services'
import type { Settings } from '../settings'
import { transaction } from '../transaction'
import { withoutLocation } from './location'
import { lookInTurn } from './turns'

/** Opens the folder with the bytes of all files, finished or not. Their names are the ids of their records. */
export async function openFileFolder({ DATA_DIR }: Settings, db: ServerStore): Promise<FileStore> {
  const directory = join(DATA_DIR, 'files')
  await mkdir(directory, { recursive: true })
  return new Folder({ directory, configstore: knownUploads(db) })
}

/** Resumes the request's work after reading and writing, since bytes may take minutes to arrive (`limits/work.ts`). */
class Folder extends FileStore {
  /**
   * Syncs each chunk, since the device deletes its copy after the last one. A single sync of a large file would hold up
   * the database.
   */
  override write(chunk: Readable, id: string, offset: number): Promise<number> {
    return resumeAfter(async () => {
      const end = await super.write(chunk, id, offset)
      await syncFile(join(this.directory, id))
      return end
    })
  }

  override getUpload(id: string): Promise<Upload> {
    return resumeAfter(() => super.getUpload(id))
  }
}

/** Lets the upload library find uploads in the database. `set` does nothing, since `expectFile` has stored them. */
const knownUploads = (db: ServerStore): FileStore['configstore'] => ({
  async get(id) {
    const upload = await db.uploads.get(id)
    return upload && new Upload({ id, size: upload.file.size, offset: 0 })
  },
  set: async () => {},
  delete: (id) => db.uploads.remove(id),
})

export const pathOf = ({ files }: Pick<Services, 'files'>, id: string) => join(files.directory, id)

/** Returns the name of a picture's thumbnail for lists, which the sending device makes. Older pictures have none. */
const smallCopy = (id: string) => `${id}.small`

export async function keepSmall(services: Pick<Services, 'files'>, id: string, small?: Buffer): Promise<void> {
  const path = pathOf(services, smallCopy(id))
  await (small ? writeFile(path, small, { flush: true }) : rm(path, { force: true }))
}

export function smallPathOf(services: Pick<Services, 'files'>, id: string): string | undefined {
  const path = pathOf(services, smallCopy(id))
  return existsSync(path) ? path : undefined
}

/** Marks the name of a draft: a clean copy that is about to replace its picture. */
const draftMark = '.draft.'
/** True for the name of a draft. A crash may leave it beside the picture. */
export const isDraft = (name: string) => name.includes(draftMark)

/**
 * Removes the location from a picture. The file keeps its length, which shows that its upload is complete. What follows
 * the end of a picture is ignored.
 */
export async function cleanPicture(services: Pick<Services, 'files'>, id: string, type: string): Promise<void> {
  const clean = withoutLocation[type]
  if (!clean) return
  const path = pathOf(services, id)
  const given = await resumeAfter(() => readFile(path))
  const cleaned = Buffer.concat([clean(given)], given.length)
  if (cleaned.equals(given)) return
  const draft = `${path}${draftMark}${randomUUID()}`
  try {
    await writeFile(draft, cleaned, { flush: true })
    await rename(draft, path)
  } finally {
    await rm(draft, { force: true })
  }
}

/**
 * Returns the path of the bytes to send. Earlier versions stored pictures as they came, with a clean copy beside them.
 * Such a picture is cleaned now.
 */
export async function cleanPathOf(
  services: Pick<Services, 'files' | 'db'>, collection: FileCollectionName, { _id, type, isClean }: StoredFile,
): Promise<string> {
  const path = pathOf(services, _id)
  if (isClean || !withoutLocation[type]) return path
  await lookInTurn('', () => cleanPicture(services, _id, type))
  await rm(`${path}.public`, { force: true })
  const records: Pick<ServerStored<StoredFile>, 'update'> = services.db[collection]
  await records.update(_id, (stored) => void (stored.isClean = true))
  return path
}

/**
 * Creates the file for an upload. It may exist, and even be complete, if this is a late repetition of a call. Its bytes
 * must stay then, since no rollback would restore them.
 */
export const reserve = (services: Pick<Services, 'files'>, id: string) =>
  writeFile(pathOf(services, id), '', { flag: 'a', flush: true })

/** Deletes files, finished or not, with their records. The bytes go after the commit: no rollback restores them. */
export const removeFiles = (services: Services, collection: FileCollectionName, ids: string[]): Promise<void> =>
  transaction(services, async ({ db, afterCommit }) => {
    const files: Pick<ServerStored<StoredFile>, 'removeAll'> = db[collection]
    await files.removeAll({ _id: oneOf(ids) })
    await db.uploads.removeAll({ _id: oneOf(ids) })
    await db.formerFiles.insertMissing(ids.map((_id) => ({ _id })))
    afterCommit(async () => {
      // A new upload may have taken the id meanwhile.
      const taken = new Set((await db.uploads.find({ _id: oneOf(ids) }, [])).map(({ _id }) => _id))
      const names = ids.flatMap((id) => (taken.has(id) ? [] : [id, smallCopy(id)]))
      await Promise.all(names.map((name) => rm(pathOf(services, name), { force: true })))
    })
  })

export const removeFile = (services: Services, collection: FileCollectionName, id: string): Promise<void> =>
  removeFiles(services, collection, [id])
