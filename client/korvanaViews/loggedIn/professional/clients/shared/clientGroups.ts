import { computed } from 'vue'
import { useTrainer } from '@/client/korvanaViews/common/people/trainerContext'
import { Clients, Guests } from '@/client/platform/collections'

/** The trainer's clients as his list shows them: each stands in one group. */

const { hasTeam } = useTrainer()

// Of other people's clients a page may know the name alone, and coming from the sales, little more of its own.
export const allClients = computed(() =>
  Clients.find(({ subscriptionData }) => !!subscriptionData?.compliance)
    // Those who change together arrive in any order.
    .sort((one, other) => Number(one.createdAt > other.createdAt) - Number(one.createdAt < other.createdAt)))
export const currentClients = computed(() =>
  allClients.value.filter(({ subscriptionData }) => !subscriptionData.archived))

/** Who works alone has nobody to assign clients to: all of them are his. */
export const activeClients = computed(() =>
  currentClients.value.filter(({ subscriptionData }) => !hasTeam.value || subscriptionData.collaboratorId?.length))
export const awaitingClients = computed(() =>
  currentClients.value.filter(({ subscriptionData }) => hasTeam.value && !subscriptionData.collaboratorId?.length))
export const archivedClients = computed(() =>
  allClients.value.filter(({ subscriptionData }) => subscriptionData.archived))

export const invitations = computed(() => Guests.find(({ type }) => type === 'client'))

/** Sample clients do not count. */
export const hasOwnClients = computed(
  () => invitations.value.length > 0 || allClients.value.some(({ personalData }) => personalData.demo === undefined),
)
