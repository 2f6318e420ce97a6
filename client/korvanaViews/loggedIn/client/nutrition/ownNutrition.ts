import { computed } from 'vue'
import { userId } from '@/client/platform/accounts/accounts'
import { ownClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'

export const isArchived = computed(() => !!ownClient.value?.subscriptionData?.archived)

/** Keeps the client's recipes and their photos for as long as the screen that asks is there. */
export function useRecipeBook() {
  subscribe('allRecipesImages')
  return subscribe('recipesClient', () => [userId.value])
}
