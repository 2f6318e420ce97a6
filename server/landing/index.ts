import { photoSlots } from '@/both/landing/record'
import { expectPictures } from '@/both/namedFiles'
import { oneOf } from '@/both/platform/selector'
import type { Area } from '@/server/platform/area'
import { id, optional, text } from '@/server/platform/arguments'
import { expectOwn, method, publication } from '@/server/platform/declare'
import { pictures } from '@/server/platform/files/methods'
import { replacePicture } from '@/server/platform/files/standIns'
import { query } from '@/server/platform/live/liveQuery'
import { photosOf } from './photos'
import { preview } from './preview'
import { landingInfo } from './shape'
import { followPrices } from './shared/prices'

/** A trainer's public page. Its texts reach visitors with his brand. */
export const landing = {
  indexes: {},
  methods: {
    updateLandingPage: method('owner', [landingInfo, optional(id)], async (context, info, professionalId) => {
      const { db, caller: { trainerId } } = context
      expectOwn(professionalId, trainerId)
      const before = await db.professionals.get(trainerId, ['landingInfo'])
      await expectPictures(context, 'landingPhoto', photosOf(info), { kept: photosOf(before?.landingInfo) })
      // The editor may have been open since before one of them was changed.
      followPrices(info, await db.addons.find({ professionalId: trainerId }, ['price']))
      await db.professionals.update(trainerId, (trainer) => void (trainer.landingInfo = info))
      for (const slot of photoSlots) {
        await replacePicture(context, info.transformations[slot], before?.landingInfo?.transformations?.[slot])
      }
    }),
  },
  preview,
  publications: {
    /** Whatever the slots name, only what he has uploaded for this page is shown. */
    transformationImg: publication('anyone', [text(100)], async ({ follow }, subdomain) => {
      const [trainer] = await follow(
        query('professionals', { 'personalData.subdomain': subdomain }, ['landingInfo.transformations']),
      )
      const named = photosOf(trainer?.landingInfo)
      if (!trainer || !named.length) return []
      return [pictures({ '_id': oneOf(named), 'meta.type': 'landingPhoto', 'meta.professionalId': trainer._id })]
    }),
  },
} satisfies Area
