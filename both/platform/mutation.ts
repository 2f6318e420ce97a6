import type { CalEvent, RecentTask } from '@/collections/calEvents'
import type { Trainee, Trainer } from './caller'
import type { NoticeRoute } from './notices'
import type { CallMarks } from './protocol'
import type { Store } from './store'

/**
 * The context of a mutation, which runs on the server and as an optimistic update on the page. There it changes the
 * cache at once, until the server has answered.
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
   * after `hours`, if they are given. Of many notices by one sender only the first ring. With `isOneOfMany` it waits
   * for those to single people.
   */
  NtfGeneric(
    accountId: string, senderId: string, heading: string, text: string, route: NoticeRoute, hours?: number,
    isOneOfMany?: boolean,
  ): void
  recalculateComplianceClient(clientId: string): void
  /** Tells the trainers what their client has done: `event`, or without one a kind and a text. */
  insertRecentTask(
    client: { _id: string },
    event: Pick<CalEvent, '_id' | 'type' | 'title'> | false,
    kind?: RecentTask['type'],
    text?: string,
  ): void
}
