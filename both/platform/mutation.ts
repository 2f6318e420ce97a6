import type { CalEvent, RecentTask } from '@/collections/calEvents'
import type { Trainee, Trainer } from './caller'
import type { NoticeRoute } from './notices'
import type { CallMarks } from './protocol'
import type { Store } from './store'

/**
 * What a mutation works with. It runs on the server, whose writes last, and at once on the page's cache, where its
 * writes stand until the server has answered.
 */
export interface MutationContext<C extends Trainer | Trainee = Trainer> extends CallMarks {
  db: Store
  caller: C
  server: ServerOperations
  /** It runs on the page, whose cache may lack what a check would read. */
  isOptimistic?: boolean
}

/** What only the server can do. Their failure leaves standing what the mutation wrote. */
export interface ServerOperations {
  /**
   * Sends a notice to the phones of the account; who taps it lands on the route. A phone that is off meanwhile rings
   * later, unless the notice is true for so many hours only. Of those from one record only so many ring. One of many
   * lets what somebody has written to a single person go first.
   */
  NtfGeneric(
    accountId: string, senderId: string, heading: string, text: string, route: NoticeRoute, hours?: number,
    isOneOfMany?: boolean,
  ): void
  recalculateComplianceClient(clientId: string): void
  /** Tells the trainers what their client has done: the task, or without one its kind and a text. */
  insertRecentTask(
    client: { _id: string },
    event: Pick<CalEvent, '_id' | 'type' | 'title'> | false,
    kind?: RecentTask['type'],
    text?: string,
  ): void
}
