import { now } from '@/collections/types'
import { ownRecord } from '../ownRecord'
import { fullName, teamOf } from '../people'
import { Refusal } from '../platform/caller'
import type { Body } from '../platform/mutation'
import { changeClients, clientOf } from '../rights'
import { changePurchases } from './purchases'
import { voucherBodies } from './vouchers'

const offer = changePurchases((subscription, addon: string) => {
  subscription.privateAddonsOffered = [...(subscription.privateAddonsOffered ?? []), { addon, offerDate: now() }]
  subscription.updatedAt = now()
})

export const bodies = {
  ...voucherBodies,

  async addMultiTagsClient(body: Body, tags: string[], clientIds: string[]): Promise<void> {
    await changeClients(body, clientIds, (client) => {
      client.tags = [...new Set([...(client.tags ?? []), ...tags])].sort()
      client.updatedAt = now()
    })
  },

  async offerPrivateAddonToClient(body: Body, clientId: string, addonId: string): Promise<1> {
    const { db, caller, server } = body
    const client = await clientOf(db, caller, clientId)
    const addon = await db.addons.get(addonId)
    const seller = addon && !addon.removed ? await db.professionals.get(addon.professionalId) : undefined
    if (!addon || !seller || teamOf(seller) !== caller.teamId) {
      throw new Refusal('Este producto ya no está a la venta.')
    }
    const trainer = await ownRecord(body)
    await offer(body, clientId, addonId)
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
