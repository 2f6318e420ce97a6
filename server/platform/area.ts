import type { Indexes } from './database/schema'
import type { Method, Publication } from './declare'
import type { Job } from './jobs'
import type { PreviewOf } from './page'
import type { Routes } from './routes'
import type { Operations } from './services'
import type { TransactionContext } from './transaction'

/** An area's part of the server. Exported by the area's `index.ts`, and listed in `server/areas.ts`. */
export interface Area {
  /** The area's collections, with their indexes. */
  indexes?: Partial<Indexes>
  methods?: Record<string, Method>
  publications?: Record<string, Publication>
  operations?: Partial<Operations>
  jobs?: Record<string, Job>
  routes?: Routes
  /** The link previews of its public pages. */
  preview?: PreviewOf
  /** Runs at every start before the server accepts requests: in one transaction, and in one process at a time. */
  start?: (context: TransactionContext) => Promise<void>
}
