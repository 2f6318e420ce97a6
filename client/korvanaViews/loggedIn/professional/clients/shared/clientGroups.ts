import { computed } from 'vue'
import type { ClientRow } from '@/both/clients/rows'
import { useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { Clients, Guests } from '@/client/platform/collections'

/** The trainer's clients, grouped by the tabs of the client list. Each client is in one tab. */

const { hasTeam } = useTrainer()

// Leaves out incomplete records: other trainers' clients with only a name, and those that the payment screens load.
export const allClients = computed(() =>
  Clients.find(({ subscriptionData }) => !!subscriptionData?.compliance)
    // Sorted by creation, because clients who are changed together arrive in any order.
    .sort((one, other) => Number(one.createdAt > other.createdAt) - Number(one.createdAt < other.createdAt)))
export const currentClients = computed(() =>
  allClients.value.filter(({ subscriptionData }) => !subscriptionData.archived))

/** True for a client without a trainer. Without a team there is nobody to assign clients to, so none is waiting. */
export const isAwaiting = ({ subscriptionData }: ClientRow) =>
  hasTeam.value && !subscriptionData.collaboratorId?.length
export const activeClients = computed(() => currentClients.value.filter((client) => !isAwaiting(client)))
export const awaitingClients = computed(() => currentClients.value.filter(isAwaiting))
export const archivedClients = computed(() =>
  allClients.value.filter(({ subscriptionData }) => subscriptionData.archived))

export const invitations = computed(() => Guests.find(({ type }) => type === 'client'))

/** True if there are clients or invitations. Sample clients do not count. */
export const hasOwnClients = computed(
  () => invitations.value.length > 0 || allClients.value.some(({ personalData }) => personalData.demo === undefined),
)
