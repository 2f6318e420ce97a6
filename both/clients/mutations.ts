import type { Client } from '@/collections/clients'
import { now } from '@/collections/types'
import { ownRecord } from '../ownRecord'
import { fullName, teamOf } from '../people'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { changeClients, clientOf } from '../rights'
import { changePurchases } from './purchases'
import { voucherMutations } from './vouchers'

const offer = changePurchases((subscription, addon: string) => {
  subscription.privateAddonsOffered = [...(subscription.privateAddonsOffered ?? []), { addon, offerDate: now() }]
  subscription.updatedAt = now()
})

export function addTags(client: Client, tags: string[]): void {
  client.tags = [...new Set([...(client.tags ?? []), ...tags])].sort()
  client.updatedAt = now()
}

export const mutations = {
  ...voucherMutations,

  /** Only for the page, and only the photo: texts stay in their fields until the server has taken them. */
  async updateClientAccount(
    context: MutationContext, { _id }: { _id: string }, photoId?: string | false,
  ): Promise<void> {
    if (photoId) await changeClients(context, [_id], (client) => void (client.imgId = photoId))
  },

  /** Only for the page: on the server many clients go in parts. */
  async addMultiTagsClient(context: MutationContext, tags: string[], clientIds: string[]): Promise<void> {
    await changeClients(context, clientIds, (client) => addTags(client, tags))
  },

  async offerPrivateAddonToClient(context: MutationContext, clientId: string, addonId: string): Promise<1> {
    const { db, caller, server } = context
    const client = await clientOf(db, caller, clientId)
    const addon = await db.addons.get(addonId)
    const seller = addon && !addon.removed ? await db.professionals.get(addon.professionalId) : undefined
    if (!addon || !seller || teamOf(seller) !== caller.teamId) {
      throw new Refusal('Este producto ya no está a la venta.')
    }
    const trainer = await ownRecord(context)
    await offer(context, clientId, addonId)
    server.NtfGeneric(client.userId, fullName(trainer), 'Tienes un nuevo producto disponible', addon.name, 'viewAddons')
    return 1
  },
  removeOfferedAddon: changePurchases((subscription, addonId: string) => {
    subscription.privateAddonsOffered = subscription.privateAddonsOffered?.filter(({ addon }) => addon !== addonId)
    subscription.updatedAt = now()
  }),
  clearUnreadPurchases: changePurchases((subscription) => {
    subscription.unreadPurchases = false
    subscription.updatedAt = now()
  }),
}
