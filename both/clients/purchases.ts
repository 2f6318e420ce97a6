import type { ClientSubscription } from '@/collections/clients'
import type { MutationContext } from '../platform/mutation'
import { clientOf } from '../rights'

/** Makes a mutation with which trainers change what a client has bought or may buy. */
export const changePurchases =
  <Args extends unknown[]>(change: (subscription: ClientSubscription, ...args: Args) => void) =>
    async ({ db, caller }: MutationContext, clientId: string, ...args: Args): Promise<1> => {
      await clientOf(db, caller, clientId)
      await db.clients.update(clientId, ({ subscriptionData }) => change(subscriptionData, ...args))
      return 1
    }
