import type { SubscriptionPlan } from './payments'

type OneToEight = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8

/** The content of a trainer's public page, besides the brand. */
export interface LandingInfo {
  h1: string
  h2: string
  h3: string
  /** Empty for no video. */
  youtubeURL: string
  /** Up to eight columns, or the empty text for none. */
  pricing: PricingColumn[] | ''
  /** `Images` ids of before-and-after pictures; the empty text in a free slot. */
  transformations?: { [Slot in `transformation${OneToEight}`]?: string }
  faq: { h1: string } & Record<'one' | 'two' | 'three' | 'four' | 'five' | 'six', { q: string; a: string }>
}

export interface PricingColumn extends Record<`item${OneToEight}`, PricingLine> {
  /** The plan or product that the column sells, as it was when the column was added. */
  plan: SubscriptionPlan | ProductAddon
  name: string
  oldPrice: string
  recommended: boolean
}

export interface PricingLine {
  /** True for a tick, false for a cross, otherwise neither. */
  checked?: boolean | null
  description: string
}

/** A product that is sold once, in the form of a plan. */
export interface ProductAddon {
  /** `Addons` id. */
  id: string
  name: string
  description: string
  price: string
  frecuency: '-1'
  stripePlan: ''
  stripeProduct: ''
}
