import type { Services } from '@/server/platform/services'
import { transaction, type TransactionContext } from '@/server/platform/transaction'

/** For a method that waits for the payment service: only the screen that asked waits with it. */
export const waiting = { unordered: 'payment service', fleeting: true }

/** Writes that stand between two requests to the service: whole, and lasting before the next request. */
export async function step<R>(
  services: Services | TransactionContext, work: (context: TransactionContext) => Promise<R>,
): Promise<R> {
  if ('unit' in services) await services.commit()
  return transaction(services, work)
}
