import { firstLanding, photoSlots } from '@/both/landing/record'
import { expectPictures } from '@/both/namedFiles'
import { changesOf } from '@/both/platform/edits'
import { oneOf } from '@/both/platform/selector'
import { ownChanges } from '@/both/platform/versions'
import type { LandingInfo } from '@/collections/landing'
import type { Area } from '@/server/platform/area'
import { id, lastSeen, optional, text } from '@/server/platform/arguments'
import { expectOwn, method, publication } from '@/server/platform/declare'
import { pictures } from '@/server/platform/files/methods'
import { replacePicture } from '@/server/platform/files/standIns'
import { query } from '@/server/platform/live/liveQuery'
import { photosOf } from './photos'
import { preview } from './preview'
import { landingInfo } from './shape'
import { followPrices } from './shared/prices'
import { sitemapRoutes } from './sitemap'

type Page = LandingInfo & Required<Pick<LandingInfo, 'transformations'>>

/** Returns what the trainer has changed in the editor. Each slot for a photo is changed by itself. */
function changesIn(stored: LandingInfo, { transformations, ...texts }: Page, known?: Page): Partial<LandingInfo> {
  const photos = { ...stored.transformations, ...changesOf(transformations, known?.transformations ?? {}) }
  return { ...ownChanges(stored, texts, known), transformations: photos }
}

const whole = [landingInfo, optional(id), lastSeen(landingInfo)] as const

/** A trainer's public page. Visitors receive its texts together with the trainer's brand. */
export const landing = {
  indexes: {},
  methods: {
    updateLandingPage: method('owner', whole, async (context, info, professionalId, known) => {
      const { db, caller: { trainerId } } = context
      expectOwn(professionalId, trainerId)
      const before = await db.professionals.get(trainerId, ['landingInfo'])
      await expectPictures(context, 'landingPhoto', photosOf(info), { kept: photosOf(before?.landingInfo) })
      // Updates the prices, which may have changed while the editor was open.
      const products = await db.addons.find({ professionalId: trainerId }, ['price'])
      for (const page of [info, known]) followPrices(page, products)
      const after = await db.professionals.update(trainerId, (trainer) => {
        const stored = trainer.landingInfo ?? firstLanding(trainer.personalData.business)
        trainer.landingInfo = { ...stored, ...changesIn(stored, info, known) }
      })
      const [shown, formerly] = [after, before].map((trainer) => trainer?.landingInfo?.transformations)
      for (const slot of photoSlots) await replacePicture(context, shown?.[slot], formerly?.[slot])
    }),
  },
  preview,
  routes: sitemapRoutes,
  publications: {
    /** The photos of the page. Only those that the trainer has uploaded for it are sent, whatever the slots name. */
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
