import { photoSlots } from '@/both/landing/record'
import type { LandingInfo } from '@/collections/landing'

/** Returns the ids of a page's photos, in the order of the slots. */
export const photosOf = (info: Pick<LandingInfo, 'transformations'> | undefined): string[] =>
  photoSlots.flatMap((slot) => info?.transformations?.[slot] || [])
