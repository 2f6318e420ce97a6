import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { FileStore } from '@tus/file-store'
import { Upload } from '@tus/server'
import type { FileCollectionName } from '@/collections/files'
import type { ServerStore } from '../database/store'
import type { Services } from '../services'
import type { Settings } from '../settings'

/** The bytes of the uploaded files, each under the id of its record, and of those that are still arriving. */
export async function openFileFolder({ DATA_DIR }: Settings, db: ServerStore): Promise<FileStore> {
  const directory = join(DATA_DIR, 'files')
  await mkdir(directory, { recursive: true })
  return new FileStore({ directory, configstore: knownUploads(db) })
}

/** Uploads are documents like everything else; whoever starts one has stored it already. */
const knownUploads = (db: ServerStore): FileStore['configstore'] => ({
  async get(id) {
    const upload = await db.uploads.get(id)
    return upload && new Upload({ id, size: upload.file.size, offset: 0 })
  },
  set: async () => {},
  delete: (id) => db.uploads.remove(id),
})

export const pathOf = ({ files }: Pick<Services, 'files'>, id: string) => join(files.directory, id)

/** Makes the place for a file that is about to arrive. */
export const reserve = (services: Pick<Services, 'files'>, id: string) => writeFile(pathOf(services, id), '')

/** Removes a file, finished or not, with its record. */
export async function removeFile(
  { db, files }: Pick<Services, 'db' | 'files'>,
  collection: FileCollectionName,
  id: string,
): Promise<void> {
  await db[collection].remove(id)
  await db.uploads.remove(id)
  await rm(pathOf({ files }, id), { force: true })
}
