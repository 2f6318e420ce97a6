import type { CollectionName, Documents } from '@/collections/documents'
import type { Document } from '@/collections/types'
import type { Selector } from './selector'

/** A document that is about to be stored: its id is given to it unless it brings one. */
export type New<T> = T extends unknown ? Omit<T, '_id'> & { _id?: string } : never

/** What a method may do with the documents of one collection, on the server as on the page's cache. */
export interface Stored<T extends Document> {
  get(id: string): Promise<T | undefined>
  find(selector: Selector<T>): Promise<T[]>
  findOne(selector: Selector<T>): Promise<T | undefined>
  /** Stores a new document and gives it back with its id. */
  insert(document: New<T>): Promise<T>
  /**
   * Changes the document in place, in one atomic step: `change` may run again when somebody else was quicker.
   * It may throw to leave everything as it was. Gives the changed document, or nothing when there is none.
   */
  update(id: string, change: (document: T) => void): Promise<T | undefined>
  /**
   * `update` for many documents, all or none. Others need hardly wait for it: most of the work is done before the
   * documents are held. Gives those that there are, as they are now.
   */
  updateEach(ids: readonly string[], change: (document: T) => void): Promise<readonly T[]>
  remove(id: string): Promise<void>
}

export type Store = { readonly [K in CollectionName]: Stored<Documents[K]> }

/**
 * Puts the fields on the document with this id, or stores a new one that has them; two who do so at once share one
 * document. The fields may follow from those that are there.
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
