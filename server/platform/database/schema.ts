import type { Path } from '@/both/platform/selector'
import type { ServerDocuments } from './documents'

interface Index<T> {
  fields?: Path<T>[]
  unique?: Path<T>[]
  lists?: Path<T>[]
  /** Fields that queries select by together with a span of time. */
  dated?: [field: Path<T>, time: Path<T>][]
  /** Fields that queries select by together, where each alone leaves too many. */
  paired?: [Path<T>, Path<T>][]
  /** Fields of whose many documents queries take the first or the last few, in the order of another. */
  ordered?: [field: Path<T>, order: Path<T>][]
}

export type ServerCollection = keyof ServerDocuments

/**
 * For each collection the fields that queries select by (`fields`), the lists that they look into (`lists`), and the
 * values that only one document may hold (`unique`).
 */
export type Indexes = { [K in ServerCollection]: Index<ServerDocuments[K]> }
