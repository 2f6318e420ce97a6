import type { Client } from '@/collections/clients'
import { owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'

/** So many at most are changed in one transaction; between two, everybody else has his turn. */
const changedAtOnce = 100

interface Part<Given> {
  clientIds: string[]
  given: Given
}

/**
 * Declares a change that a call makes to any number of clients. Who may act on them is asked before; a client who has
 * gone by the time of his part is passed over. What else may have changed by then, `isStillDue` asks in each part.
 */
export function changeOfMany<Given>(
  name: string,
  change: (client: Client, given: Given) => void,
  isStillDue: (context: TransactionContext, given: Given) => Promise<boolean> | boolean = () => true,
) {
  const changeEach = owed(name, async (context, { clientIds, given }: Part<Given>) => {
    if (!(await isStillDue(context, given))) return
    await context.db.clients.updateEach(clientIds, (client) => change(client, given))
  })
  return async (context: TransactionContext, clientIds: string[], given: Given): Promise<void> => {
    const groups = await context.db.clients.inGroups(clientIds, changedAtOnce)
    await changeEach(context, groups.map((some) => ({ clientIds: some, given })))
  }
}
