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

/** Everybody receives only the conversations that he takes part in. */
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
      // What is unread is always listed: it keeps the mark in the bars alight.
      const listed = [{ clientId: oneOf(assigned.map(({ _id }) => _id)) }, { professionalRead: false }]
      return [query('conversations', { ...own, anyOf: listed })]
    },
  ),

  /** With the colleagues themselves, to whom the caller may not have written yet. */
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

  /** Those between the caller and a partner, or without one all of his: after years these are many thousands. */
  allVoiceNotes: publication('member', [optional(id)], ({ caller }, partnerId) => {
    const own = recordOf(caller)
    const [sent, received] = [{ 'meta.from': own }, { 'meta.to': own }]
    const between = [{ ...sent, 'meta.to': partnerId }, { 'meta.from': partnerId, ...received }]
    return [query('VoiceNotes', { anyOf: partnerId ? between : [sent, received] }, ['type'])]
  }),
}
