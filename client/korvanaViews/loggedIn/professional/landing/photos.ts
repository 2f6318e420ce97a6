import { type PhotoSlot, photoSlots } from '@/both/landing/record'
import type { LandingInfo } from '@/collections/landing'
import { landingState } from './state'

/** The photo that the slot holds after the next save. */
export function photoOf({ transformations }: LandingInfo, slot: PhotoSlot): string {
  const change = landingState[slot]
  return change === 'clear' ? '' : (change ?? transformations?.[slot] ?? '')
}

/** What was chosen for the slots counts for no save any more. */
export function forgetPhotos(): void {
  for (const slot of photoSlots) landingState[slot] = undefined
}
