import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { publicBrand } from '@/imports/startup/client/helpers/template/logos'
import { shellState } from '@/imports/startup/client/state'

/** Loads the trainer, his logo and the plan that the address of a checkout page names. */
export function useCheckoutBrand() {
  // Set by the router, from the address or by default.
  const subdomain = computed(() => shellState.subdomain ?? '')
  const route = useRoute()
  const planId = computed(() => [route.query.product].flat()[0])
  const { ready } = subscribe('exposedProfessionalBySubdomain', () => [subdomain.value, planId.value])
  return { subdomain, trainer: computed(publicBrand), ready }
}
