import type { Client } from '@/collections/clients'
import { outboxWork } from '@/server/platform/outbox'
import type { TransactionContext } from '@/server/platform/transaction'

/** Clients per transaction, so that others get their turn in between. */
const changedAtOnce = 100

interface Part<Given> {
  clientIds: string[]
  given: Given
}

/**
 * Declares a change of any number of clients, which runs in parts. The caller checks the rights before. Clients deleted
 * meanwhile are skipped, and `isStillDue` says in each part whether the change still applies.
 */
export function changeOfMany<Given>(
  name: string,
  change: (client: Client, given: Given) => void,
  isStillDue: (context: TransactionContext, given: Given) => Promise<boolean> | boolean = () => true,
) {
  const changeEach = outboxWork(name, async (context, { clientIds, given }: Part<Given>) => {
    if (!(await isStillDue(context, given))) return
    await context.db.clients.updateEach(clientIds, (client) => change(client, given))
  })
  return async (context: TransactionContext, clientIds: string[], given: Given): Promise<void> => {
    const groups = await context.db.clients.inGroups(clientIds, changedAtOnce)
    await changeEach(context, groups.map((some) => ({ clientIds: some, given })))
  }
}
