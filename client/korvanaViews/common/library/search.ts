import { folded } from '@/both/platform/collation'
import { inOrder } from '@/both/platform/order'
import type { LibraryItem } from '@/collections/library'
import { type Combination, hasTags } from '../fields/tagFilter'

/** What a trainer is looking for in a library, and how much of it he has asked to see. */
export interface Search {
  keyword: string
  withCatalogue: boolean
  tags: string[]
  combination: Combination
  limit: number
}

export const pageSize = 24

export const newSearch = (): Search =>
  ({ keyword: '', withCatalogue: true, tags: [], combination: 'or', limit: pageSize })

export const isNarrowed = ({ keyword, tags }: Search): boolean => keyword.trim() !== '' || tags.length > 0

type Item = Pick<LibraryItem, '_id' | 'name' | 'public' | 'removed'> & { tags?: string[]; createdAt?: string }

/** The cache also holds what earlier searches and other screens have brought, so the page asks as the server does. */
export function foundBy<T extends Item>(
  search: Search,
  cached: readonly T[],
  order: 'name' | '-createdAt' = 'name',
): T[] {
  const { keyword, withCatalogue, tags, combination, limit } = search
  const typed = folded(keyword).trim()
  const found = cached.filter((item) =>
    !item.removed && (withCatalogue || !item.public) && hasTags(item.tags, tags, combination)
    && folded(item.name).includes(typed))
  const keyed = found.map((item) => ({ _id: item._id, name: item.name, createdAt: item.createdAt, item }))
  return inOrder(keyed, order).slice(0, limit).map(({ item }) => item)
}
