import { computed } from 'vue'
import { ownClient } from '@/client/platform/accounts/people'
import { Professionals } from '@/client/platform/collections'

/** From whom the signed-in client buys. The trainers of his chat may lie beside him in the cache. */
export const seller = computed(() => Professionals.get(ownClient.value?.subscriptionData.professionalId))

export const cardPage = (name: 'checkoutPay' | 'checkoutPayAddon', query: Record<string, string>) =>
  ({ name, params: { subdomain: seller.value?.personalData.subdomain }, query })
