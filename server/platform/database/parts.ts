import { editsBetween } from '@/both/platform/edits'
import type { Document } from '@/collections/types'
import { grownIn } from './history'
import type { ServerCollection } from './schema'
import { documentSql } from './sql'

/** How many documents are changed at once: only what differs travels to the database, and not all in one piece. */

/** A thousand large documents in one statement take several times as long as in many. */
export const inGroups = <T>(all: readonly T[], size = 50): T[][] =>
  Array.from({ length: Math.ceil(all.length / size) }, (_, group) => all.slice(group * size, (group + 1) * size))

export interface ChangedParts {
  id: string
  parts: object
  gone: string[]
}

/** The outermost fields in which a document differs from its former version, if it does. */
export function changedParts(before: Document, after: Document): ChangedParts | undefined {
  const keys = new Set(editsBetween(before, after).map(([, [key]]) => String(key)))
  const changed = Object.fromEntries(Object.entries(after).filter(([key]) => keys.has(key)))
  // What JSON leaves out is gone.
  const parts = JSON.parse(JSON.stringify(changed)) as object
  return keys.size ? { id: before._id, parts, gone: [...keys].filter((key) => !(key in parts)) } : undefined
}

/** The next version, as the database makes it. All that has not changed is the former one's own. */
export function withParts<T extends Document>(before: T, { parts, gone }: ChangedParts): T {
  const isLeft = ([key]: [string, unknown]) => !gone.includes(key)
  return Object.fromEntries(Object.entries({ ...before, ...parts }).filter(isLeft)) as unknown as T
}

/** To be given the changed parts of documents as JSON. Where those have grown, a document is put together again. */
export function changePartsSql(collection: ServerCollection, changes: readonly ChangedParts[]): string {
  const isTogether = changes.some(({ parts, gone }) => grownIn(collection, [...Object.keys(parts), ...gone]).length)
  const document = documentSql(isTogether ? grownIn(collection) : [])
  return `UPDATE "${collection}" SET version = version + 1${isTogether ? ', history = NULL, history_key = NULL' : ''},
    doc = (${document} - ARRAY(SELECT jsonb_array_elements_text(given -> 'gone'))) || (given -> 'parts')
    FROM jsonb_array_elements($1::jsonb) AS given WHERE id = given ->> 'id'`
}
