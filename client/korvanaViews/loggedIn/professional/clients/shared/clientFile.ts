import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { wholeClient } from '@/client/platform/accounts/people'
import { subscribe } from '@/client/platform/connection/subscriptions'

/** The client whose file is open, whom the address names: nobody until his whole record has reached the page. */
export function useClientFile() {
  const route = useRoute()
  const clientId = computed(() => String(route.params.clientId ?? ''))
  const { ready } = subscribe('clientProfileByID', () => (clientId.value ? [clientId.value] : undefined))
  const client = computed(() => (ready.value ? wholeClient(clientId.value) : undefined))
  return { clientId, client, ready }
}
