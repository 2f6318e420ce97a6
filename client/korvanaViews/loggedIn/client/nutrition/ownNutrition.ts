import { computed } from 'vue'
import { userId } from '@/client/platform/accounts/accounts'
import { ownClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'

export const isArchived = computed(() => !!ownClient.value?.subscriptionData?.archived)

/** Loads the client's recipes with their photos, for as long as the calling screen is open. */
export function useRecipeBook() {
  subscribe('allRecipesImages')
  return subscribe('recipesClient', () => [userId.value])
}
