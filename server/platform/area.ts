import type { Operations } from './bodies'
import type { Indexes } from './database/schema'
import type { Method, Publication } from './declare'

/** What an area brings to the server. Its `index.ts` says so, and `server/areas.ts` lists it. */
export interface Area {
  /** The collections that it keeps. */
  indexes?: Partial<Indexes>
  methods?: Record<string, Method>
  publications?: Record<string, Publication>
  operations?: Partial<Operations>
}
