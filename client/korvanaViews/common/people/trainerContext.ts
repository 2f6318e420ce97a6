import { computed } from 'vue'
import type { MemberRow, TrainerRow } from '@/both/account/rows'
import { hasRole, userId } from '@/client/platform/accounts/accounts'
import { fullName, ownTrainer } from '@/client/platform/accounts/people'
import { ask } from '@/client/platform/connection/calls'
import type { FormTemplate } from '@/collections/forms'
import { shellState } from '@/imports/startup/client/state'

/** The signed-in trainer with the team. Everything is reactive, and empty until the records are loaded. */

const isOwner = computed(() => hasRole('professional'))

/** The record of the team's owner, whose brand, tags and plans the whole team uses. */
const manager = computed<TrainerRow | undefined>(() => {
  if (isOwner.value) return ownTrainer.value
  const kept = shellState['team-professional']
  return kept?._id === ownTrainer.value?.subscriptionData.teamProfessional ? kept : undefined
})

const teamId = computed(() =>
  isOwner.value ? ownTrainer.value?._id : ownTrainer.value?.subscriptionData.teamProfessional)

/** The owner's collaborators. Empty for a collaborator, who does not know the others. */
const team = computed<MemberRow[]>(() => (isOwner.value && shellState['team-collaborators']) || [])
const hasTeam = computed(() => team.value.length > 0)

/** Loads the owner's current team, with the number of clients of each. */
export const refreshTeam = async () => (shellState['team-collaborators'] = await ask('allCollaborators', userId.value))

/** The trainers among whom the signed-in one can share out clients: himself, then his collaborators. */
const trainers = computed(() => [ownTrainer.value, ...team.value].filter((trainer) => trainer !== undefined))

/** All trainers whose names the signed-in one knows. */
const colleagues = computed(() => (manager.value ? [...trainers.value, manager.value] : trainers.value))

const name = computed(() => fullName(ownTrainer.value))

/** The tags of the team's clients. */
const clientTags = computed<string[]>(() => manager.value?.clientTags ?? [])

/** The form templates that can be sent to clients: the trainer's own, then the owner's. */
const forms = computed<FormTemplate[]>(() => [
  ...(ownTrainer.value?.forms ?? []),
  ...(isOwner.value ? [] : (manager.value?.forms ?? [])),
])

export const useTrainer = () => ({
  own: ownTrainer,
  name,
  isOwner,
  manager,
  teamId,
  team,
  trainers,
  hasTeam,
  clientTags,
  forms,
})

/** Returns the trainers with these ids, in this order. Those whom the signed-in trainer does not know are left out. */
export const trainersOf = (ids: readonly string[] = []): TrainerRow[] =>
  ids.flatMap((id) => colleagues.value.find(({ _id }) => _id === id) ?? [])

export const getStringCollaborators = (ids?: readonly string[]): string => trainersOf(ids).map(fullName).join(', ')
