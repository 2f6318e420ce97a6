import { computed } from 'vue'
import { getState } from '@/client/platform/state'
import { subscribe } from '@/client/platform/subscriptions'
import { publicBrand } from '@/imports/startup/client/helpers/template/logos'

/** The trainer whom the address of a checkout page names, with his logo. */
export function useCheckoutBrand() {
  // The router keeps the name in the address there, or stands in where there is none.
  const subdomain = computed(() => getState('subdomain') ?? '')
  const { ready } = subscribe('exposedProfessionalBySubdomain', () => [subdomain.value])
  return { subdomain, trainer: computed(publicBrand), ready }
}
