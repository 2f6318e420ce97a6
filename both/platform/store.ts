import type { CollectionName, Documents } from '@/collections/documents'
import type { Document } from '@/collections/types'
import type { Selector } from './selector'

/** A document that is not stored yet. It gets an id, unless it has one. */
export type New<T> = T extends unknown ? Omit<T, '_id'> & { _id?: string } : never

/** The methods for the documents of one collection. They are the same on the server and on the page's cache. */
export interface Stored<T extends Document> {
  get(id: string): Promise<T | undefined>
  find(selector: Selector<T>): Promise<T[]>
  findOne(selector: Selector<T>): Promise<T | undefined>
  insert(document: New<T>): Promise<T>
  /**
   * Changes a document in place, in one atomic step. `change` runs again after a conflict, and may throw to leave
   * everything as it was. Returns the changed document, or nothing if there is none.
   */
  update(id: string, change: (document: T) => void): Promise<T | undefined>
  /**
   * Changes many documents as `update` does, all or none. Others hardly wait for it, since most of the work is done
   * before the documents are locked. Returns the changed documents, without those that do not exist.
   */
  updateEach(ids: readonly string[], change: (document: T) => void): Promise<readonly T[]>
  remove(id: string): Promise<void>
}

export type Store = { readonly [K in CollectionName]: Stored<Documents[K]> }

/**
 * Changes the document with this id, or stores a new one. Two concurrent calls share one document. `fields` is called
 * with the stored document, if there is one.
 */
export async function upsert<T extends Document>(
  collection: Stored<T>,
  _id: string,
  fields: (stored?: T) => New<T>,
): Promise<T> {
  const change = (stored: T) => void Object.assign(stored, fields(stored))
  const changed = await collection.update(_id, change)
  if (changed) return changed
  try {
    return await collection.insert({ ...fields(), _id })
  } catch (error) {
    const theirs = await collection.update(_id, change)
    if (!theirs) throw error
    return theirs
  }
}
