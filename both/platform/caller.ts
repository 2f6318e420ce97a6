import type { Role } from '@/collections/people'

/** The person who makes a call. It follows from the login, and never from an argument. */
export type Caller = Visitor | Newcomer | Trainer | Trainee

interface Visitor {
  kind: 'visitor'
}

export const visitor: Visitor = { kind: 'visitor' }

/** A signed-in account without a record of its own: its sign-up stopped half-way, or the record was removed. */
export interface Newcomer {
  kind: 'newcomer'
  accountId: string
}

export interface Trainer {
  kind: 'trainer'
  accountId: string
  role: 'professional' | 'collaborator'
  trainerId: string
  /** The id of the record of the team's owner, which for an owner is their own. */
  teamId: string
}

export interface Trainee {
  kind: 'client'
  accountId: string
  clientId: string
  /** The id of the owner of the team that trains this client. */
  teamId: string
  /** The ids of the trainers of the team who are assigned to this client. */
  trainerIds: string[]
  /** True if the client came uninvited, and no trainer has worked with them yet: it may be an invented person. */
  isUninvited?: boolean
}

/**
 * Returns who is calling, from the roles of an account and the record that belongs to it. The server has both, and the
 * page the fields that it has received.
 */
export function callerOf(
  { _id: accountId, roles }: { _id: string; roles: readonly Role[] },
  { professional, client }: {
    professional?: { _id: string; subscriptionData?: { teamProfessional?: string } }
    client?: {
      _id: string
      subscriptionData?: { professionalId: string; collaboratorId?: string[]; isUninvited?: boolean }
    }
  },
): Newcomer | Trainer | Trainee {
  const role = (['professional', 'collaborator'] as const).find((trainerRole) => roles.includes(trainerRole))
  const teamId = role === 'professional' ? professional?._id : professional?.subscriptionData?.teamProfessional
  if (role && professional && teamId) return { kind: 'trainer', accountId, role, trainerId: professional._id, teamId }
  if (roles.includes('client') && client?.subscriptionData) {
    const { professionalId, collaboratorId = [], isUninvited } = client.subscriptionData
    const ids = { accountId, clientId: client._id, teamId: professionalId, trainerIds: collaboratorId }
    return { kind: 'client', ...ids, isUninvited }
  }
  return { kind: 'newcomer', accountId }
}

/** Refusals to which pages react by their kind: texts may be reworded, and a page may be of the previous version. */
export type RefusalKind =
  | 'alreadyAnswered' | 'changedMeanwhile' | 'invalidCoupon' | 'noAccountYet' | 'noPlaceLeft' | 'outcomeUnknown'
  | 'recordGone' | 'sessionGone'

/** The error that refuses a call. People read its reason, so it is Spanish. */
export class Refusal extends Error {
  constructor(readonly reason: string, readonly kind?: RefusalKind) {
    super(reason)
  }
}

export const notAllowed = () => new Refusal('No tienes permiso para hacer esto.')
