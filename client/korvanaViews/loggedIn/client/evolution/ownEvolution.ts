import { computed } from 'vue'
import { userId } from '@/client/platform/accounts/accounts'
import { ownClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'

/** The signed-in client, once his record has reached the page with its evolution. */
export function useOwnEvolution() {
  const { ready } = subscribe('clientProfileByUserIdEvolution', () => (userId.value ? [userId.value] : undefined))
  // Some of it is there before: his height, and photos that wait for a connection.
  return computed(() => (ready.value && ownClient.value?.evolution?.metrics ? ownClient.value : undefined))
}
