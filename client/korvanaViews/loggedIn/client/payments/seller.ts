import { computed } from 'vue'
import { ownClient } from '@/client/platform/accounts/people'
import { Professionals } from '@/client/platform/collections'

/** The trainer from whom the signed-in client buys. The cache may also have other trainers, from his chat. */
export const seller = computed(() => Professionals.get(ownClient.value?.subscriptionData.professionalId))

export const cardPage = (name: 'checkoutPay' | 'checkoutPayAddon', query: Record<string, string>) =>
  ({ name, params: { subdomain: seller.value?.personalData.subdomain }, query })
