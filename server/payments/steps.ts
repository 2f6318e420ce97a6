import type { Services } from '@/server/platform/services'
import { transaction, type TransactionContext } from '@/server/platform/transaction'

/** The options of methods that wait for the payment service. Only the screen that has called them has to wait. */
export const waiting = { unordered: 'payment service', fleeting: true }

/** Runs the writes between two requests to the payment service as one transaction, committed before the second. */
export async function step<R>(
  services: Services | TransactionContext, work: (context: TransactionContext) => Promise<R>,
): Promise<R> {
  if ('unit' in services) await services.commit()
  return transaction(services, work)
}
