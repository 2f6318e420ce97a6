import { markAccepted } from '@/both/people'
import { mostWeeks, mostWeeksRule } from '@/both/planning/repetition'
import { Refusal } from '@/both/platform/caller'
import type { Client } from '@/collections/clients'
import type { TransactionContext } from '@/server/platform/transaction'
import { reviewCompliance } from './compliance'

/** What holds whenever a trainer plans, be it tasks or sessions. */

export function checkRepetition(furtherDates: number): void {
  if (furtherDates > mostWeeks * 7) throw new Refusal(mostWeeksRule)
}

const showDot = (client: Client) => void (client.notifications = { ...client.notifications, task: true })

/** Something has changed in the agenda of these clients: it shows a dot. */
export const markNews = ({ db }: TransactionContext, clientIds: string[]): Promise<unknown> =>
  db.clients.updateEach(clientIds, showDot)

/** These clients have new tasks: their agenda shows a dot, and there is more to comply with. */
export async function markNewTasks(context: TransactionContext, clientIds: string[]): Promise<void> {
  await context.db.clients.updateEach(clientIds, (client) => {
    showDot(client)
    markAccepted(client)
  })
  reviewCompliance(context, clientIds)
}
