/** Who is calling, as the login says; never taken from an argument. */
export type Caller = Visitor | Newcomer | Trainer | Trainee

export interface Visitor {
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
}

/** A call that is refused. People read the reason, so it is Spanish. */
export class Refusal extends Error {
  constructor(readonly reason: string) {
    super(reason)
  }
}

export const notAllowed = () => new Refusal('No tienes permiso para hacer esto.')
