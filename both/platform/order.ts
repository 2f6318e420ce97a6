import type { Document } from '@/collections/types'
import { sortKey } from './collation'
import { distance, type Search } from './search'
import { type Path, valueAt } from './selector'

/**
 * The field by which a list is sorted, with a "-" in front if it is descending. Texts are sorted as in a Spanish
 * dictionary, instants by time, and numbers by size, after all texts. A missing value is the lowest. Equal values are
 * sorted by id, so that a higher limit extends the same list.
 */
export type Order<T> = Path<T> | `-${Path<T>}`

/** The place of a document in a sorted list. */
export interface Rank {
  number: number
  text: string
  id: string
}

export const readOrder = (order: string) => ({ field: order.replace(/^-/, ''), descending: order.startsWith('-') })

/** Matches the beginning of an instant. Instants are sorted as they are written. */
export const instant = /^[0-9]{4}-[0-9]{2}-[0-9]{2}T/

/** Returns the rank of a value. In a list by name, the names that match `search` best come first. */
export function rankOf(id: string, value: unknown, search?: Search): Rank {
  if (typeof value === 'number') return { number: value, text: '', id }
  const text = typeof value === 'string' ? value : ''
  return { number: search ? distance(search, text) : -Infinity, text: instant.test(text) ? text : sortKey(text), id }
}

const compare = <V>(a: V, b: V) => (a < b ? -1 : Number(a > b))

export const compareRanks = (a: Rank, b: Rank, descending: boolean): number =>
  (compare(a.number, b.number) || compare(a.text, b.text) || compare(a.id, b.id)) * (descending ? -1 : 1)

/** Sorts documents in the same way as the server, which cuts its lists after sorting. */
export function inOrder<T extends Document>(documents: readonly T[], order: NoInfer<Order<T>>): T[] {
  const { field, descending } = readOrder(order)
  return documents
    .map((document) => ({ document, rank: rankOf(document._id, valueAt(document, field)) }))
    .sort((a, b) => compareRanks(a.rank, b.rank, descending))
    .map(({ document }) => document)
}
