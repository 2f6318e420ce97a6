import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { publicBrand } from '@/imports/startup/client/helpers/template/logos'
import { shellState } from '@/imports/startup/client/state'

/** The trainer whom the address of a checkout page names, with his logo and the plan that the address names. */
export function useCheckoutBrand() {
  // The router keeps the name in the address there, or stands in where there is none.
  const subdomain = computed(() => shellState.subdomain ?? '')
  const route = useRoute()
  const planId = computed(() => [route.query.product].flat()[0])
  const { ready } = subscribe('exposedProfessionalBySubdomain', () => [subdomain.value, planId.value])
  return { subdomain, trainer: computed(publicBrand), ready }
}
