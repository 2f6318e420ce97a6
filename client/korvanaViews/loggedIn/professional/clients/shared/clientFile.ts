import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { wholeClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'

/** Returns the client whose id is in the address. `client` is undefined until the whole record is loaded. */
export function useClientFile() {
  const route = useRoute()
  const clientId = computed(() => String(route.params.clientId ?? ''))
  const { ready } = subscribe('clientProfileByID', () => (clientId.value ? [clientId.value] : undefined))
  const client = computed(() => (ready.value ? wholeClient(clientId.value) : undefined))
  return { clientId, client, ready }
}
