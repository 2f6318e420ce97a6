import { missing, oneOf, type Selector } from '@/both/platform/selector'
import type { Guest } from '@/collections/guests'
import { now } from '@/collections/types'
import type { Account } from '@/server/platform/database/documents/types'
import type { Services } from '@/server/platform/services'
import { emailKey } from './addresses'

type Stores = Pick<Services, 'db'>

/**
 * Returns the team's invitations to this address, from all its members. If the link of the invitation `linkId` was
 * used, the invitations to its address are returned, too.
 */
export async function invitationsTo(
  { db }: Stores, email: string, teamId: string, which: Selector<Guest>, linkId?: string,
): Promise<Guest[]> {
  const members = await db.professionals.find({ 'subscriptionData.teamProfessional': teamId }, [])
  const senders = [teamId, ...members.map(({ _id }) => _id)]
  const sent = await db.guests.find({ ...which, professionalId: oneOf(senders) })
  const link = sent.find(({ _id }) => _id === linkId)
  const keys = [email, link?.email ?? email].map(emailKey)
  return sent.filter((guest) => keys.includes(emailKey(guest.email)))
}

/** Returns the open invitations of somebody who is joining the team, as a client or as a collaborator. */
export const openInvitations = (
  stores: Stores, { email }: Account, teamId: string, type: Guest['type'], linkId?: string,
) => invitationsTo(stores, email, teamId, { type, enrolledAt: missing }, linkId)

/** Returns the ids of the requests for a place in a team that came from this address. */
export const requestsFrom = async ({ db }: Stores, email: string, professionalId: string): Promise<string[]> =>
  (await db.leads.find({ professionalId }, ['email']))
    .filter((request) => emailKey(request.email) === emailKey(email)).map(({ _id }) => _id)

/** Marks invitations as accepted. They get the address of the person who used them, by which they are found later. */
export async function accept({ db }: Stores, { email }: Account, invitations: Guest[]): Promise<void> {
  const followed = { _id: oneOf(invitations.map(({ _id }) => _id)) }
  await db.guests.updateAll(followed, (guest) => void Object.assign(guest, { email, enrolledAt: now() }))
}
