import type { Role } from '@/collections/people'

/** Who is calling, as the login says; never taken from an argument. */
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
  /** The trainer's own record. */
  trainerId: string
  /** The record of the team's owner: the own one, or a collaborator's manager. */
  teamId: string
}

export interface Trainee {
  kind: 'client'
  accountId: string
  clientId: string
  /** The owner of the team that trains this client. */
  teamId: string
  /** The trainers of the team who are assigned to this client. */
  trainerIds: string[]
  /** He came unasked, and no trainer has worked with him yet: he may be made up. */
  isUninvited?: boolean
}

/**
 * Who somebody is, by the roles of the account and the record that is tied to it. The server knows both, and the page
 * as much as it has been given.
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

/** Refusals upon which a page acts by itself. Their texts may be reworded: a page may be of the version before. */
export type RefusalKind =
  | 'alreadyAnswered' | 'changedMeanwhile' | 'invalidCoupon' | 'noAccountYet' | 'noPlaceLeft' | 'outcomeUnknown'
  | 'recordGone' | 'sessionGone'

/** A call that is refused. People read the reason, so it is Spanish. */
export class Refusal extends Error {
  constructor(readonly reason: string, readonly kind?: RefusalKind) {
    super(reason)
  }
}

export const notAllowed = () => new Refusal('No tienes permiso para hacer esto.')
