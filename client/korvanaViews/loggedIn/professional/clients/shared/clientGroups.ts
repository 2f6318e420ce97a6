import { computed } from 'vue'
import { useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { Clients, Guests } from '@/client/platform/collections'

/** The trainer's clients as his list shows them: each stands in one group. */

const { hasTeam } = useTrainer()

// Of other people's clients a page may know the name alone.
export const allClients = computed(() => Clients.find(({ subscriptionData }) => subscriptionData !== undefined))
const current = computed(() => allClients.value.filter(({ subscriptionData }) => !subscriptionData.archived))

/** Who works alone has nobody to assign clients to: all of them are his. */
export const activeClients = computed(() =>
  current.value.filter(({ subscriptionData }) => !hasTeam.value || subscriptionData.collaboratorId?.length))
export const awaitingClients = computed(() =>
  current.value.filter(({ subscriptionData }) => hasTeam.value && !subscriptionData.collaboratorId?.length))
export const archivedClients = computed(() =>
  allClients.value.filter(({ subscriptionData }) => subscriptionData.archived))

export const invitations = computed(() => Guests.find(({ type }) => type === 'client'))

/** Sample clients do not count. */
export const hasOwnClients = computed(
  () => invitations.value.length > 0 || allClients.value.some(({ personalData }) => personalData.demo === undefined),
)
