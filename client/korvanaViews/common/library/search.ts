import { inOrder } from '@/both/platform/order'
import { finder, type Named, nearestFirst } from '@/both/platform/search'
import type { LibraryItem } from '@/collections/library'
import { type Combination, filterNote, hasTags } from '../fields/tagFilter'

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

/** Without the catalogue, only the team's own are found. */
export const filterOf = ({ tags, withCatalogue }: Search): string | undefined =>
  filterNote([...tags, ...(withCatalogue ? [] : ['sin la biblioteca de Korvana'])])

type Item = Pick<LibraryItem, '_id' | 'public' | 'removed'> & Named & { tags?: string[]; createdAt?: string }

/** The cache also holds what earlier searches and other screens have brought, so the page asks as the server does. */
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
