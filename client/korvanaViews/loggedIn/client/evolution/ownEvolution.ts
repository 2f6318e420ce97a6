import { computed } from 'vue'
import { userId } from '@/client/platform/accounts/accounts'
import { ownClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'

/** Returns the signed-in client, once his record has loaded with its evolution. */
export function useOwnEvolution() {
  const { ready } = subscribe('clientProfileByUserIdEvolution', () => (userId.value ? [userId.value] : undefined))
  // A part of the evolution is there earlier: his height, and photos that wait for a connection.
  return computed(() => (ready.value && ownClient.value?.evolution?.metrics ? ownClient.value : undefined))
}
