import { z } from 'zod'
import { each } from '@/both/each'
import { faqPairs, featureLines, mostColumns, photoSlots } from '@/both/landing/record'
import type { LandingInfo, PricingColumn, PricingLine, ProductAddon } from '@/collections/landing'
import type { SubscriptionPlan } from '@/collections/payments'
import { flag, id, instant, optional, shapeOf, text, videoUrl } from '@/server/platform/arguments'

const sold = { id, name: text(500), description: text() }

const plan = shapeOf<SubscriptionPlan>()({
  ...sold,
  price: z.number(),
  frecuency: text(10),
  stripePlan: text(255),
  stripeProduct: text(255),
  removed: flag,
  updateAt: optional(instant),
})

const product = shapeOf<ProductAddon>()({
  ...sold,
  price: text(20),
  frecuency: z.literal('-1'),
  stripePlan: z.literal(''),
  stripeProduct: z.literal(''),
})

const line = shapeOf<PricingLine>()({ checked: flag.nullish(), description: text() })
const column = shapeOf<PricingColumn>()({
  plan: z.union([product, plan]),
  name: text(),
  oldPrice: text(30),
  recommended: flag,
  ...each(featureLines, () => line),
})

export const landingInfo = shapeOf<LandingInfo>()({
  h1: text(),
  h2: text(),
  h3: text(),
  youtubeURL: videoUrl,
  pricing: z.union([z.literal(''), z.array(column).max(mostColumns)]),
  transformations: z.object(each(photoSlots, () => optional(z.union([id, z.literal('')])))),
  faq: z.object({ h1: text(), ...each(faqPairs, () => z.object({ q: text(), a: text() })) }),
})
