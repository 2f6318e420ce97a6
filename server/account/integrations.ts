import { bodies } from '@/both/account/bodies'
import { upsert } from '@/both/store'
import { text } from '@/server/platform/arguments'
import { forTrainers, runBody } from '@/server/platform/bodies'
import { method } from '@/server/platform/declare'

/** A trainer's accounts at outside services. */

export const integrationMethods = {
  insertPixelAds: forTrainers([text(50)], bodies.insertPixelAds),
  deletePixelAds: forTrainers([], bodies.deletePixelAds),
  insertPixelFb: forTrainers([text(50)], bodies.insertPixelFb),
  deletePixelFb: forTrainers([], bodies.deletePixelFb),
  insertActiveCampaign: method('trainer', [text(200), text(200).min(1)], async (context, address, key) => {
    const { db, caller, secretKey } = context
    await runBody(context, bodies.insertActiveCampaign, address)
    await upsert(db.secrets, { _id: caller.trainerId, activeCampaignKey: secretKey.encrypt(key) })
  }),
  deleteActiveCampaign: method('trainer', [], async (context) => {
    await runBody(context, bodies.deleteActiveCampaign)
    await context.db.secrets.update(context.caller.trainerId, (secrets) => delete secrets.activeCampaignKey)
  }),
}
