import { markAccepted } from '@/both/people'
import { mostWeeks, mostWeeksRule } from '@/both/planning/repetition'
import { Refusal } from '@/both/platform/caller'
import { changeOfMany } from '@/server/clients/shared/changeMany'
import type { TransactionContext } from '@/server/platform/transaction'
import { reviewCompliance } from './compliance'

/** Rules for everything that trainers plan, tasks as well as sessions. */

export function checkRepetition(furtherDates: number): void {
  if (furtherDates > mostWeeks * 7) throw new Refusal(mostWeeksRule)
}

const mark = changeOfMany('marks in the agenda', (client, { hasTasks }: { hasTasks: boolean }) => {
  client.notifications = { ...client.notifications, task: true }
  if (hasTasks) markAccepted(client)
})

/** Shows a dot on the agenda of these clients, because something in it has changed. */
export const markNews = (context: TransactionContext, clientIds: string[]): Promise<void> =>
  mark(context, clientIds, { hasTasks: false })

/** Shows a dot on the agenda of clients with new tasks, and recalculates their compliance. */
export async function markNewTasks(context: TransactionContext, clientIds: string[]): Promise<void> {
  await mark(context, clientIds, { hasTasks: true })
  reviewCompliance(context, clientIds)
}
