import { z } from 'zod'
import { recordOf } from '@/both/namedFiles'
import { containing, oneOf } from '@/both/platform/selector'
import { id, optional } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'

const colleagueFields = [
  'personalData.name',
  'personalData.surname',
  'personalData.images.profileId',
  'subscriptionData.teamProfessional',
] as const

/** Publishes conversations, only to the people who take part in them. */
export const conversationPublications = {
  allConversationsClients: publication(
    'member',
    [optional(z.enum(['assigned', 'all']))],
    async ({ caller, follow }, which) => {
      if (caller.kind === 'client') return [query('conversations', { clientId: caller.clientId })]
      const own = { professionalId: caller.trainerId }
      if (which === 'all' && caller.role === 'professional') return [query('conversations', own)]

      const assigned = await follow(query('clients', {
        'subscriptionData.professionalId': caller.teamId,
        'subscriptionData.collaboratorId': containing(caller.trainerId),
      }, []))
      // Unread conversations are always listed, since they are the reason for the mark in the navigation bars.
      const listed = [{ clientId: oneOf(assigned.map(({ _id }) => _id)) }, { professionalRead: false }]
      return [query('conversations', { ...own, anyOf: listed })]
    },
  ),

  /** Conversations within the team, and the colleagues themselves, with whom there may be none yet. */
  allConversationsTeam: publication('trainer', [], ({ caller: { role, trainerId, teamId } }) =>
    role === 'professional'
      ? [
          query('conversations', { managerId: trainerId }),
          query('professionals', { 'subscriptionData.teamProfessional': teamId }, colleagueFields),
        ]
      : [
          query('conversations', { collaboratorId: trainerId }),
          query('professionals', { _id: teamId }, colleagueFields),
        ]),

  conversationWithClient: publication('trainer', [optional(id)], ({ caller }, clientId) =>
    clientId ? [query('conversations', { clientId, professionalId: caller.trainerId })] : []),

  /**
   * Voice notes between the caller and a partner, or without a partner all of the caller's. After years these are many
   * thousands.
   */
  allVoiceNotes: publication('member', [optional(id)], ({ caller }, partnerId) => {
    const own = recordOf(caller)
    const [sent, received] = [{ 'meta.from': own }, { 'meta.to': own }]
    const between = [{ ...sent, 'meta.to': partnerId }, { 'meta.from': partnerId, ...received }]
    return [query('VoiceNotes', { anyOf: partnerId ? between : [sent, received] }, ['type'])]
  }),
}
