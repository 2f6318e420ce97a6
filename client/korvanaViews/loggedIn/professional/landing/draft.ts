import { computed, type Ref, ref, shallowRef, watch } from 'vue'
import { each, faqPairs, type PhotoSlot, photoSlots } from '@/both/landing/record'
import { followUntouched } from '@/client/korvanaViews/common/fields/followingCopy'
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
  let isUnsent = false

  // What was left alone follows the record, or saving would undo what another device has saved meanwhile.
  watch(() => textsOf(stored.value), (now, before) => {
    const { faq } = texts.value
    followUntouched(texts.value, before, now)
    followUntouched(faq, before.faq, now.faq)
    for (const pair of faqPairs) followUntouched(faq[pair], before.faq[pair], now.faq[pair])
  })
  watch(() => stored.value.pricing, (now, before) => {
    if (pricing.value === before) pricing.value = now
  })

  function begin(): void {
    if (!isUnsent) pricing.value = stored.value.pricing
    isUnsent = false
  }

  async function send(save: (record: Required<LandingInfo>) => Promise<unknown>): Promise<void> {
    const transformations = each(photoSlots, (slot) => photoOf(stored.value, slot))
    isUnsent = true
    await save({ ...texts.value, pricing: pricing.value, transformations })
    isUnsent = false
    for (const slot of photoSlots) landingState[slot] = undefined
    texts.value = textsOf(stored.value)
  }

  const isChanged = () => differ(texts.value, textsOf(stored.value)) || differ(pricing.value, stored.value.pricing)
  const columns = computed({ get: () => pricing.value || [], set: (list) => (pricing.value = list) })
  return { texts, columns, begin, send, isChanged, isUnsent: () => isUnsent }
}
