import { memberInList, type MemberRow } from '@/both/account/rows'
import { oneOf } from '@/both/platform/selector'
import { nothingMissed } from '@/collections/people'
import { figuresOfTeam } from '@/server/clients/shared/teamClients'
import { id, optional, text } from '@/server/platform/arguments'
import { pick } from '@/server/platform/database/documents/fields'
import { expectOwn, method, publication, type PublicationContext } from '@/server/platform/declare'
import { logos } from '@/server/platform/files/methods'
import { query } from '@/server/platform/live/liveQuery'
import {
  assignedTrainerFields,
  brandFields,
  brandWithPlan,
  clientsTrainerFields,
  managerFields,
  ownTrainerFields,
} from './fields'

const largestTeam = 500

export const teamMethods = {
  /** Returns the owner of the caller's team, whose brand and lists the team uses. */
  findTeamProf: method('trainer', [optional(id)], async ({ db, caller }, teamId) => {
    expectOwn(teamId, caller.teamId)
    const manager = await db.professionals.get(caller.teamId)
    return manager && pick(manager, managerFields)
  }, { fleeting: true }),

  /** Returns the members of the caller's team, oldest first, with the number and the compliance of their clients. */
  allCollaborators: method('owner', [optional(id)], async (context, accountId) => {
    const { db, caller } = context
    expectOwn(accountId, caller.accountId)
    const ofTeam = { 'subscriptionData.teamProfessional': caller.teamId }
    const members = await db.professionals.sorted(ofTeam, 'createdAt', largestTeam, memberInList)
    if (!members.length) return []
    const figures = await figuresOfTeam(context, caller.teamId)
    // Owners find the compliance of their own clients in their record.
    context.afterAnswer(() => db.professionals.update(caller.teamId, ({ subscriptionData }) => {
      subscriptionData.compliance = figures.get(caller.teamId)?.compliance ?? nothingMissed
    }))
    const none = { activeClientsPay: 0, activeClientsGuest: 0 }
    return members.map((member): MemberRow => {
      const { counts = none, compliance = member.subscriptionData.compliance } = figures.get(member._id) ?? {}
      member.subscriptionData.compliance = compliance
      return { ...member, calculatedClients: counts }
    })
  }, { fleeting: true }),
}

const subdomain = optional(text(100))

/** A trainer's brand and logo, as visitors see them. With the link of a plan they also get it, on sale or not. */
async function brand(context: PublicationContext, name?: string, planId?: string) {
  if (!name) return []
  const named = { 'personalData.subdomain': name }
  return [query('professionals', named, planId ? brandWithPlan(planId) : brandFields), ...(await logos(context, named))]
}

export const trainerPublications = {
  professionalProfile: publication('trainer', [optional(id)], ({ caller }, accountId) =>
    accountId === caller.accountId ? [query('professionals', { _id: caller.trainerId }, ownTrainerFields)] : []),

  singleProfessionalForClient: publication('client', [], async ({ caller, follow }) => {
    const own = query('clients', { _id: caller.clientId }, ['subscriptionData.offeredPlans'])
    const [client] = await follow(own)
    const offered = client?.subscriptionData?.offeredPlans?.map(({ plan }) => plan) ?? []
    return [query('professionals', { _id: caller.teamId }, clientsTrainerFields(offered))]
  }),

  singleProfessionalForCollaborator: publication('trainer', [], ({ caller }) => [
    query('professionals', { _id: caller.teamId }, managerFields),
  ]),

  singleCollaboratorForClient: publication('client', [], ({ caller }) => [
    query(
      'professionals',
      { '_id': oneOf(caller.trainerIds), 'subscriptionData.teamProfessional': caller.teamId },
      assignedTrainerFields,
    ),
  ]),

  exposedProfessionalBySubdomain: publication('anyone', [subdomain, optional(text())], brand),
  profesionalExposedLanding: publication('anyone', [subdomain], (context, name) => brand(context, name)),
  profLogoBySubdomain: publication('anyone', [subdomain], (context, name) =>
    name ? logos(context, { 'personalData.subdomain': name }) : []),
}
