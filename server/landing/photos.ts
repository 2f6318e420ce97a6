import { photoSlots } from '@/both/landing/record'
import type { LandingInfo } from '@/collections/landing'

/** The photos that a page names, in their order. */
export const photosOf = (info: Pick<LandingInfo, 'transformations'> | undefined): string[] =>
  photoSlots.flatMap((slot) => info?.transformations?.[slot] || [])
