import type { Client } from '@/collections/clients'
import { inGroups } from '@/server/platform/database/parts'
import { owed } from '@/server/platform/owed'
import type { TransactionContext } from '@/server/platform/transaction'

/** So many are changed in one transaction; between two, everybody else has his turn. */
const changedAtOnce = 100

/**
 * Declares a change that a call makes to any number of clients. Who may act on them is asked before; a client who has
 * gone by the time of his part is passed over.
 */
export function changeOfMany<Given>(name: string, change: (client: Client, given: Given) => void) {
  const changeEach = owed(name, ({ db }, { clientIds, given }: { clientIds: string[]; given: Given }) =>
    db.clients.updateEach(clientIds, (client) => change(client, given)))
  return (context: TransactionContext, clientIds: string[], given: Given): Promise<void> =>
    changeEach(context, inGroups(clientIds, changedAtOnce).map((some) => ({ clientIds: some, given })))
}
