import { matcher, type Selector, valueAt } from '@/both/platform/selector'
import type { Document } from '@/collections/types'

/** What somebody may see of a document, by dotted paths; `_id` always comes along. */
export type Fields = readonly (string | Elements)[]

/** What its reader may see of a list: some elements, or of ids his own, while the others only count. */
export type Elements<P extends string = string> = { list: P; which: object } | { list: P; own: string }

export const elements = <T, P extends string = string>(list: P, which: Selector<T>): Elements<P> => ({ list, which })
/** In place of each other id stands an empty text. */
export const ownAmong = <P extends string>(list: P, own: string): Elements<P> => ({ list, own })

/** The document with these fields alone. Its type stays that of the whole: readers handle what may be missing. */
export function pick<T extends Document>(document: T, fields?: Fields): T {
  if (!fields) return document
  const picked: Record<string, unknown> & Document = { _id: document._id }
  for (const field of fields) {
    const path = typeof field === 'string' ? field : field.list
    const keys = path.split('.')
    const last = keys.pop()!
    let place: Record<string, unknown> = picked
    // The records on the way are there even when they are empty, as when the database picks.
    for (const key of keys) place = (place[key] ??= {}) as Record<string, unknown>
    const value = typeof field === 'string' ? valueAt(document, path) : elementsOf(document, field)
    if (value !== undefined) place[last] = value
  }
  return picked as T
}

function elementsOf(document: Document, shown: Elements): unknown[] {
  const all = valueAt(document, shown.list)
  if (!Array.isArray(all)) return []
  return 'own' in shown ? all.map((id) => (id === shown.own ? id : '')) : all.filter(matcher<unknown>(shown.which))
}
