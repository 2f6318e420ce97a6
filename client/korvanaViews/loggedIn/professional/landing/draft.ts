import { computed, type Ref, ref, shallowRef } from 'vue'
import { each, type PhotoSlot, photoSlots } from '@/both/landing/record'
import type { LandingInfo } from '@/collections/landing'
import { landingState } from './state'

/** The photo that the slot holds after the next save. */
export function photoOf({ transformations }: LandingInfo, slot: PhotoSlot): string {
  const change = landingState[slot]
  return change === 'clear' ? '' : (change ?? transformations?.[slot] ?? '')
}

const textsOf = ({ h1, h2, h3, youtubeURL, faq }: LandingInfo) => structuredClone({ h1, h2, h3, youtubeURL, faq })
const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)

/** The editor's own copy of the page. Typed texts outlast "Cancelar"; the columns begin anew, unless a save failed. */
export function useDraft(stored: Readonly<Ref<LandingInfo>>) {
  const texts = ref(textsOf(stored.value))
  const pricing = shallowRef(stored.value.pricing)
  let untouched = textsOf(stored.value)
  let isUnsent = false

  function refill(): void {
    texts.value = textsOf(stored.value)
    untouched = textsOf(stored.value)
  }

  function begin(): void {
    if (!differ(texts.value, untouched)) refill()
    if (!isUnsent) pricing.value = stored.value.pricing
    isUnsent = false
  }

  async function send(save: (record: Required<LandingInfo>) => Promise<unknown>): Promise<void> {
    const transformations = each(photoSlots, (slot) => photoOf(stored.value, slot))
    isUnsent = true
    await save({ ...texts.value, pricing: pricing.value, transformations })
    isUnsent = false
    for (const slot of photoSlots) landingState[slot] = undefined
    refill()
  }

  const isChanged = () => differ(texts.value, untouched) || differ(pricing.value, stored.value.pricing)
  const columns = computed({ get: () => pricing.value || [], set: (list) => (pricing.value = list) })
  return { texts, columns, begin, send, isChanged, isUnsent: () => isUnsent }
}
