import { matcher, type Selector, valueAt } from '@/both/platform/selector'
import type { Document } from '@/collections/types'

/** The fields that somebody may see, as dotted paths. `_id` is always included. */
export type Fields = readonly (string | Elements)[]

/** A list of which a reader sees a part: the elements that match `which`, or among ids only his `own`. */
export type Elements<P extends string = string> = { list: P; which: object } | { list: P; own: string }

export const elements = <T, P extends string = string>(list: P, which: Selector<T>): Elements<P> => ({ list, which })
/** Shows only `own` among the ids of a list. The others become empty strings, so that they can still be counted. */
export const ownAmong = <P extends string>(list: P, own: string): Elements<P> => ({ list, own })

/** Returns the document with only these fields. Its type does not change, so readers have to expect missing fields. */
export function pick<T extends Document>(document: T, fields?: Fields): T {
  if (!fields) return document
  const picked: Record<string, unknown> & Document = { _id: document._id }
  for (const field of fields) {
    const path = typeof field === 'string' ? field : field.list
    const keys = path.split('.')
    const last = keys.pop()!
    let place: Record<string, unknown> = picked
    // Records on the path are created even if they stay empty, as in SQL.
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
