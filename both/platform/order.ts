import type { Document } from '@/collections/types'
import { sortKey } from './collation'
import { distance, type Sought } from './search'
import { type Path, valueAt } from './selector'

/**
 * A field to order by, descending with a leading "-". Texts come as a Spanish reader expects them, instants by time,
 * numbers by size and after any text; a missing value is the least. The id decides between equals, so that a larger
 * limit extends the same list.
 */
export type Order<T> = Path<T> | `-${Path<T>}`

/** Where a document stands in an order. */
export interface Rank {
  number: number
  text: string
  id: string
}

export const readOrder = (order: string) => ({ field: order.replace(/^-/, ''), descending: order.startsWith('-') })

/** Instants sort as they are written. */
export const instant = /^[0-9]{4}-[0-9]{2}-[0-9]{2}T/

/** In an order by name the names nearest to what is `sought` come first. */
export function rankOf(id: string, value: unknown, sought?: Sought): Rank {
  if (typeof value === 'number') return { number: value, text: '', id }
  const text = typeof value === 'string' ? value : ''
  return { number: sought ? distance(sought, text) : -Infinity, text: instant.test(text) ? text : sortKey(text), id }
}

const compare = <V>(a: V, b: V) => (a < b ? -1 : Number(a > b))

export const compareRanks = (a: Rank, b: Rank, descending: boolean): number =>
  (compare(a.number, b.number) || compare(a.text, b.text) || compare(a.id, b.id)) * (descending ? -1 : 1)

/** The documents in the order that the server cuts its lists by. */
export function inOrder<T extends Document>(documents: readonly T[], order: NoInfer<Order<T>>): T[] {
  const { field, descending } = readOrder(order)
  return documents
    .map((document) => ({ document, rank: rankOf(document._id, valueAt(document, field)) }))
    .sort((a, b) => compareRanks(a.rank, b.rank, descending))
    .map(({ document }) => document)
}
