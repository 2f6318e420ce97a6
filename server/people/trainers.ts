import { Refusal } from '@/both/caller'
import { oneOf } from '@/both/selector'
import { id, optional, text } from '../access/arguments'
import {
  assignedTrainerFields,
  brandFields,
  clientsTrainerFields,
  managerFields,
  memberFields,
  ownTrainerFields,
} from '../access/fields'
import { clientCounts } from '../clients/teamClients'
import { pick } from '../database/changes'
import { method, publication, type PublicationContext } from '../declare'
import { logos } from '../files/methods'
import { query } from '../live/liveQuery'

const largestTeam = 500

/** Pages name whose record they want; it has to be the one that the login allows. */
export function expectOwn(named: string | undefined, own: string): void {
  if (named !== undefined && named !== own) throw new Refusal('No tienes permiso para hacer esto.')
}

export const teamMethods = {
  /** The owner of the caller's team, with whose brand and lists the team works. */
  findTeamProf: method('trainer', [optional(id)], async ({ db, caller }, teamId) => {
    expectOwn(teamId, caller.teamId)
    const manager = await db.professionals.get(caller.teamId)
    return manager && pick(manager, managerFields)
  }),

  /** The members of the caller's team, the oldest first, and how many clients each has. */
  allCollaborators: method('owner', [optional(id)], async (context, accountId) => {
    const { db, caller } = context
    expectOwn(accountId, caller.accountId)
    const ofTeam = { 'subscriptionData.teamProfessional': caller.teamId }
    const [members, counts] = await Promise.all([
      db.professionals.sorted(ofTeam, 'createdAt', largestTeam),
      clientCounts(context, caller.teamId),
    ])
    const none = { activeClientsPay: 0, activeClientsGuest: 0 }
    return members.map((member) => ({ ...pick(member, memberFields), calculatedClients: counts.get(member._id) ?? none }))
  }),
}

const subdomain = optional(text(100))

/** A trainer as visitors see him, with his logo. */
async function brand(context: PublicationContext, name: string | undefined) {
  if (!name) return []
  const named = { 'personalData.subdomain': name }
  return [query('professionals', named, brandFields), ...(await logos(context, named))]
}

export const trainerPublications = {
  professionalProfile: publication('trainer', [optional(id)], ({ caller }, accountId) =>
    accountId === caller.accountId ? [query('professionals', { _id: caller.trainerId }, ownTrainerFields)] : [],
  ),

  singleProfessionalForClient: publication('client', [], ({ caller }) => [
    query('professionals', { _id: caller.teamId }, clientsTrainerFields),
  ]),

  singleCollaboratorForClient: publication('client', [], ({ caller }) => [
    query(
      'professionals',
      { _id: oneOf(caller.trainerIds), 'subscriptionData.teamProfessional': caller.teamId },
      assignedTrainerFields,
    ),
  ]),

  exposedProfessionalBySubdomain: publication('anyone', [subdomain], brand),
  profesionalExposedLanding: publication('anyone', [subdomain], brand),
  profLogoBySubdomain: publication('anyone', [subdomain], (context, name) =>
    name ? logos(context, { 'personalData.subdomain': name }) : [],
  ),
}
