import type { Indexes } from './database/schema'
import type { Method, Publication } from './declare'
import type { Job } from './jobs'
import type { PreviewOf } from './page'
import type { Routes } from './routes'
import type { Operations } from './services'
import type { TransactionContext } from './transaction'

/** What an area brings to the server. Its `index.ts` says so, and `server/areas.ts` lists it. */
export interface Area {
  /** The collections that it keeps. */
  indexes?: Partial<Indexes>
  methods?: Record<string, Method>
  publications?: Record<string, Publication>
  operations?: Partial<Operations>
  jobs?: Record<string, Job>
  routes?: Routes
  /** Of the pages whose links people share. */
  preview?: PreviewOf
  /** Done at every start before anybody is served, in one transaction and by one process at a time. */
  start?: (context: TransactionContext) => Promise<void>
}
