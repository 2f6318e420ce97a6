import type { Client, ClientSubscription } from '@/collections/clients'
import type { Instant } from '@/collections/types'
import { teamOf } from '../people'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { changeClients, clientOf } from '../rights'
import { changePurchases } from './purchases'
import { voucherMutations } from './vouchers'

/** Makes a mutation of the products that a client is offered, or of the mark for purchases that nobody has seen yet. */
const changeOffers =
  <Args extends unknown[]>(change: (subscription: ClientSubscription, ...args: Args) => void) =>
    (context: MutationContext, clientId: string, ...args: Args) => changePurchases((subscription) => {
      change(subscription, ...args)
      subscription.updatedAt = context.at
    })(context, clientId)

const offer = changeOffers((subscription, addon: string, offerDate: Instant) => {
  subscription.privateAddonsOffered = [...(subscription.privateAddonsOffered ?? []), { addon, offerDate }]
})

export function addTags(client: Client, tags: string[], at: Instant): void {
  client.tags = [...new Set([...(client.tags ?? []), ...tags])].sort()
  client.updatedAt = at
}

export const mutations = {
  ...voucherMutations,

  /**
   * Runs only on the page, since the server has its own method. Changes only the photo: texts stay in their fields
   * until the server has saved them.
   */
  async updateClientAccount(
    context: MutationContext, { _id }: { _id: string }, photoId?: string | false,
  ): Promise<void> {
    if (photoId) await changeClients(context, [_id], (client) => void (client.imgId = photoId))
  },

  /** Runs only on the page. The server changes many clients in several transactions. */
  async addMultiTagsClient(context: MutationContext, tags: string[], clientIds: string[]): Promise<void> {
    await changeClients(context, clientIds, (client) => addTags(client, tags, context.at))
  },

  async offerPrivateAddonToClient(context: MutationContext, clientId: string, addonId: string): Promise<1> {
    const { db, caller, server } = context
    const client = await clientOf(db, caller, clientId)
    const addon = await db.addons.get(addonId)
    const seller = addon && !addon.removed ? await db.professionals.get(addon.professionalId) : undefined
    if (!addon || !seller || teamOf(seller) !== caller.teamId) {
      throw new Refusal('Este producto ya no está a la venta.')
    }
    await offer(context, clientId, addonId, context.at)
    server.NtfGeneric(client.userId, caller.trainerId, 'Tienes un nuevo producto disponible', addon.name, 'viewAddons')
    return 1
  },
  removeOfferedAddon: changeOffers((subscription, addonId: string) => {
    const offered = subscription.privateAddonsOffered ?? []
    const others = offered.filter(({ addon }) => addon !== addonId)
    if (others.length === offered.length) throw new Refusal('Este producto ya no estaba entre los ofrecidos.')
    subscription.privateAddonsOffered = others
  }),
  clearUnreadPurchases: changeOffers((subscription) => void (subscription.unreadPurchases = false)),
}
