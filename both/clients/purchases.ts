import type { ClientSubscription } from '@/collections/clients'
import type { MutationContext } from '../platform/mutation'
import { clientOf } from '../rights'

/** A change that trainers make to what a client has bought or may buy from them. */
export const changePurchases =
  <Args extends unknown[]>(change: (subscription: ClientSubscription, ...args: Args) => void) =>
    async ({ db, caller }: MutationContext, clientId: string, ...args: Args): Promise<1> => {
      await clientOf(db, caller, clientId)
      await db.clients.update(clientId, ({ subscriptionData }) => change(subscriptionData, ...args))
      return 1
    }
