import { marketingAddress, mutations } from '@/both/account/mutations'
import { Refusal } from '@/both/platform/caller'
import { upsert } from '@/both/platform/store'
import { id, optional, text } from '@/server/platform/arguments'
import { expectOwn, method } from '@/server/platform/declare'
import { limit } from '@/server/platform/limits/limits'
import { runMutation, trainerMutation } from '@/server/platform/mutations'
import { expectAddress } from './marketing/activeCampaign'
import { syncClients } from './marketing/sync'

/** Connects a trainer's accounts at outside services. */

const syncs = limit('marketing synchronisations', {
  most: 12, per: 'hour', reason: 'Has sincronizado muchas veces seguidas.',
})

export const integrationMethods = {
  insertPixelAds: trainerMutation([text(50)], mutations.insertPixelAds),
  deletePixelAds: trainerMutation([], mutations.deletePixelAds),
  insertPixelFb: trainerMutation([text(50)], mutations.insertPixelFb),
  deletePixelFb: trainerMutation([], mutations.deletePixelFb),
  insertActiveCampaign: method('owner', [text(200), text(200)], async (context, address, typedKey) => {
    const { db, caller, secretKey, settings } = context
    const key = typedKey.trim()
    expectAddress(settings, marketingAddress(address))
    if (!/^[!-~]+$/.test(key)) throw new Refusal('Copia la clave tal como aparece en tu cuenta de ActiveCampaign.')
    await runMutation(context, mutations.insertActiveCampaign, address)
    await upsert(db.secrets, caller.trainerId, () => ({ activeCampaignKey: secretKey.encrypt(key) }))
  }, { fleeting: true }),
  deleteActiveCampaign: method('trainer', [], async (context) => {
    await runMutation(context, mutations.deleteActiveCampaign)
    await context.db.secrets.update(context.caller.trainerId, (secrets) => delete secrets.activeCampaignKey)
  }),

  /** Sends all clients to the marketing service. Returns the addresses that it has declined. */
  intergationActiveCampaign: method('owner', [optional(id)], async (context, trainerId) => {
    const { teamId } = context.caller
    expectOwn(trainerId, teamId)
    context.limits.count(syncs(teamId))
    await context.commit()
    return { declined: await syncClients(context, teamId) }
  }, { unordered: true, fleeting: true }),
}
