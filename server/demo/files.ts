import { readFile, writeFile } from 'node:fs/promises'
import type { New } from '@/both/platform/store'
import type { Documents } from '@/collections/documents'
import type { FileCollectionName, ImageMeta } from '@/collections/files'
import type { ServerStored } from '@/server/platform/database/store'
import { pathOf } from '@/server/platform/files/folder'
import { longestSignature, typeOf } from '@/server/platform/files/types'
import type { Services } from '@/server/platform/services'

type Store = Pick<Services, 'db' | 'files'>

/** Stores a file as if somebody had uploaded it, and returns its id. */
export async function storeFile<K extends FileCollectionName>(
  services: Store,
  collection: K,
  name: string,
  content: Buffer,
  meta: Documents[K]['meta'],
  /** The type, in case the first bytes of the file do not tell it. */
  said = '',
): Promise<string> {
  const type = typeOf(content.subarray(0, longestSignature), said)
  const files = services.db[collection] as ServerStored<Documents[K]>
  const { _id } = await files.insert({ name, size: content.length, type, meta } as New<Documents[K]>)
  await writeFile(pathOf(services, _id), content)
  return _id
}

/** A path that is right for this file and for its build. */
const folder = new URL('../../server/demo/pictures/', import.meta.url)

/** Stores one of the drawn pictures, if there is one with this name. */
export async function storePicture(services: Store, name: string, meta: ImageMeta): Promise<string | undefined> {
  const content = await readFile(new URL(name, folder)).catch(() => undefined)
  return content && storeFile(services, 'Images', name, content, meta)
}

export async function storePictures(services: Store, names: string[], meta: ImageMeta): Promise<string[]> {
  const ids = await Promise.all(names.map((name) => storePicture(services, name, meta)))
  return ids.filter((id) => id !== undefined)
}
