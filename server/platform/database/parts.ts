import { editsBetween } from '@/both/platform/edits'
import type { Document } from '@/collections/types'
import { hasHistory, type History, historyJson, type HistoryRow } from './documents/history'
import type { ServerCollection } from './documents/types'
import type { Row } from './engines/database'

/** Updates many documents at once. Only changed fields are sent to the database, in several statements. */

export interface ChangedParts {
  id: string
  parts: object
  gone: string[]
}

/** Returns the top-level fields in which two versions of a document differ, or `undefined` if they are equal. */
export function changedParts(before: Document, after: Document): ChangedParts | undefined {
  const keys = new Set(editsBetween(before, after).map(([, [key]]) => String(key)))
  const changed = Object.fromEntries(Object.entries(after).filter(([key]) => keys.has(key)))
  // Fields that JSON leaves out are removed.
  const parts = JSON.parse(JSON.stringify(changed)) as object
  return keys.size ? { id: before._id, parts, gone: [...keys].filter((key) => !(key in parts)) } : undefined
}

/** Applies changed fields as the database does. Unchanged fields stay the same objects. */
export function withParts<T extends Document>(before: T, { parts, gone }: ChangedParts): T {
  const isLeft = ([key]: [string, unknown]) => !gone.includes(key)
  return Object.fromEntries(Object.entries({ ...before, ...parts }).filter(isLeft)) as unknown as T
}

/** Returns no changed fields, for a document of which only the history has changed. */
export const unchanged = ({ _id: id }: Document): ChangedParts => ({ id, parts: {}, gone: [] })

/** Returns a changed document for the parameter of `changePartsSql`, with its history if that has changed too. */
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

export interface ManyRow extends Row, HistoryRow {
  id: string
  version: number
  text: string
}

/** Reads the documents whose ids are in a JSON list, and with `isWhole` their histories too. */
export function manySql(collection: ServerCollection, isWhole: boolean): string {
  const history = hasHistory(collection) ? `, history_key${isWhole ? ', history::text AS history' : ''}` : ''
  return `SELECT id, version, doc::text AS text${history} FROM "${collection}"
    WHERE id IN (SELECT jsonb_array_elements_text($1::jsonb))`
}
