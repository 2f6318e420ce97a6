import { editsBetween } from '@/both/platform/edits'
import type { CollectionName } from '@/collections/documents'
import type { Document } from '@/collections/types'
import type { Read } from './act'

/** Returns the edits that would turn the documents of one page into those of another. */
export const differences = (collections: readonly string[], one: Read, other: Read): string[] =>
  collections.flatMap((name) => {
    const [documents, others] = [one, other].map((read) => byId(read(name as CollectionName)))
    return editsBetween(documents, others).map((edit) => `${name} ${JSON.stringify(edit)}`)
  })

const byId = (documents: Document[]) => Object.fromEntries(documents.map((each) => [each._id, each]))
