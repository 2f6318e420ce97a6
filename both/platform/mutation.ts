import type { CalEvent, RecentTask } from '@/collections/calEvents'
import type { Trainee, Trainer } from './caller'
import type { NoticeRoute } from './notices'
import type { CallMarks } from './protocol'
import type { Store } from './store'

/**
 * The context of a mutation. A mutation runs on the server, and at once on the page, as an optimistic update of the
 * cache that lasts until the server has answered.
 */
export interface MutationContext<C extends Trainer | Trainee = Trainer> extends CallMarks {
  db: Store
  caller: C
  server: ServerOperations
  /** True on the page, whose cache may lack what a check needs. */
  isOptimistic?: boolean
}

/** Operations that only the server has. If one fails, the changes of the mutation remain. */
export interface ServerOperations {
  /**
   * Sends a notice to the phones of an account. Tapping it opens the route. A phone that is off gets it later, but not
   * after `hours`, if they are given. If one sender causes many notices, only the first ones are sent. With
   * `isOneOfMany`, the notice is sent after all notices to single people.
   */
  NtfGeneric(
    accountId: string, senderId: string, heading: string, text: string, route: NoticeRoute, hours?: number,
    isOneOfMany?: boolean,
  ): void
  recalculateComplianceClient(clientId: string): void
  /** Adds an entry to the trainers' feed of what a client has done: about `event`, or else with `kind` and `text`. */
  insertRecentTask(
    client: { _id: string },
    event: Pick<CalEvent, '_id' | 'type' | 'title'> | false,
    kind?: RecentTask['type'],
    text?: string,
  ): void
}
