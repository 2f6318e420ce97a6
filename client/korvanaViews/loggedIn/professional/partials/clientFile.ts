import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { subscribe } from '@/client/platform/subscriptions'
import { Clients } from '@/collections'
import { now, type Instant } from '@/collections/types'

/** The client whose file is open, whom the address names: nobody until his whole record has reached the page. */
export function useClientFile() {
  const route = useRoute()
  const clientId = computed(() => String(route.params.clientId ?? ''))
  const { ready } = subscribe('clientProfileByID', () => (clientId.value ? [clientId.value] : undefined))
  const client = computed(() => (ready.value ? Clients.get(clientId.value) : undefined))
  return { clientId, client, ready }
}

/** Whole years by the calendar; nothing for a day still to come. */
export function calculateAge(birthdate: Instant, today: Instant = now()): number | undefined {
  const hasHadBirthday = today.slice(5, 10) >= birthdate.slice(5, 10)
  const years = Number(today.slice(0, 4)) - Number(birthdate.slice(0, 4)) - (hasHadBirthday ? 0 : 1)
  return years >= 0 ? years : undefined
}
