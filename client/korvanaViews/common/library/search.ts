import { inOrder } from '@/both/platform/order'
import { finder, type Named, nearestFirst } from '@/both/platform/search'
import type { LibraryItem } from '@/collections/library'
import { type Combination, filterNote, hasTags } from '../fields/tagFilter'

/** A trainer's search in a library, with the number of items to show. */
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

/** Returns the active filters as a text for an empty list. Without the catalogue, only the team's items are found. */
export const filterOf = ({ tags, withCatalogue }: Search): string | undefined =>
  filterNote([...tags, ...(withCatalogue ? [] : ['sin la biblioteca de Korvana'])])

type Item = Pick<LibraryItem, '_id' | 'public' | 'removed'> & Named & { tags?: string[]; createdAt?: string }

/**
 * Returns the cached items that match a search. The cache also has those of earlier searches and other screens, so the
 * page filters them like the server.
 */
export function foundInLibrary<T extends Item>(
  search: Search,
  cached: readonly T[],
  order: 'name' | '-createdAt' = 'name',
): T[] {
  const { keyword, withCatalogue, tags, combination, limit } = search
  const isSought = finder(keyword)
  const found = cached.filter((item) =>
    !item.removed && (withCatalogue || !item.public) && hasTags(item.tags, tags, combination) && isSought(item))
  const keyed = found.map((item) => ({ _id: item._id, name: item.name, createdAt: item.createdAt, item }))
  return nearestFirst(inOrder(keyed, order), keyword, ({ name }) => name).slice(0, limit).map(({ item }) => item)
}
