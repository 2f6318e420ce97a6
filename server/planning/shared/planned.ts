import { markAccepted } from '@/both/people'
import { mostWeeks, mostWeeksRule } from '@/both/planning/repetition'
import { Refusal } from '@/both/platform/caller'
import { changeOfMany } from '@/server/clients/shared/changeMany'
import type { TransactionContext } from '@/server/platform/transaction'
import { reviewCompliance } from './compliance'

/** What holds whenever a trainer plans, be it tasks or sessions. */

export function checkRepetition(furtherDates: number): void {
  if (furtherDates > mostWeeks * 7) throw new Refusal(mostWeeksRule)
}

const mark = changeOfMany('marks in the agenda', (client, { hasTasks }: { hasTasks: boolean }) => {
  client.notifications = { ...client.notifications, task: true }
  if (hasTasks) markAccepted(client)
})

/** Something has changed in the agenda of these clients: it shows a dot. */
export const markNews = (context: TransactionContext, clientIds: string[]): Promise<void> =>
  mark(context, clientIds, { hasTasks: false })

/** These clients have new tasks: their agenda shows a dot, and there is more to comply with. */
export async function markNewTasks(context: TransactionContext, clientIds: string[]): Promise<void> {
  await mark(context, clientIds, { hasTasks: true })
  reviewCompliance(context, clientIds)
}
