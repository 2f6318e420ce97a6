import { editsBetween } from '@/both/platform/edits'
import type { Document } from '@/collections/types'
import { hasHistory, type History, historyJson, type HistoryRow } from './documents/history'
import type { ServerCollection } from './documents/types'
import type { Row } from './engines/database'

/** How many documents are changed at once: only what differs travels to the database, and not all in one piece. */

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

/** Where only its history changes. */
export const unchanged = ({ _id: id }: Document): ChangedParts => ({ id, parts: {}, gone: [] })

/** A changed document as `changePartsSql` is given it, with its history if that has changed too. */
export function partsJson(changed: ChangedParts, history?: History): string {
  const text = JSON.stringify(changed)
  return history ? `${text.slice(0, -1)},${historyJson(history)}}` : text
}

const newHistorySql = `,
  history = coalesce(given -> 'history', history), history_key = coalesce(given ->> 'history_key', history_key)`

export const changePartsSql = (collection: ServerCollection) => `UPDATE "${collection}" SET version = version + 1,
  doc = (doc - ARRAY(SELECT jsonb_array_elements_text(given -> 'gone'))) || (given -> 'parts')
  ${hasHistory(collection) ? newHistorySql : ''}
  FROM jsonb_array_elements($1::jsonb) AS given WHERE id = given ->> 'id'`

/** One of many documents. */
export interface ManyRow extends Row, HistoryRow {
  id: string
  version: number
  text: string
}

/** Reads the documents with the ids that it is given as a list in JSON, and their histories if that is asked for. */
export function manySql(collection: ServerCollection, isWhole: boolean): string {
  const history = hasHistory(collection) ? `, history_key${isWhole ? ', history::text AS history' : ''}` : ''
  return `SELECT id, version, doc::text AS text${history} FROM "${collection}"
    WHERE id IN (SELECT jsonb_array_elements_text($1::jsonb))`
}
