import { missing, oneOf, type Selector } from '@/both/platform/selector'
import type { Guest } from '@/collections/guests'
import { now } from '@/collections/types'
import type { Account } from '@/server/platform/database/documents/types'
import type { Services } from '@/server/platform/services'
import { emailKey } from './addresses'

type Stores = Pick<Services, 'db'>

/**
 * Those of a team's invitations that went to this address, whoever of the team has sent them. With the link of one,
 * whatever address it went to, also all that went there.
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

/** Those that somebody has not followed yet when he joins the team as one or the other. */
export const openInvitations = (
  stores: Stores, { email }: Account, teamId: string, type: Guest['type'], linkId?: string,
) => invitationsTo(stores, email, teamId, { type, enrolledAt: missing }, linkId)

/** Requests for a place with a team that came from this address. */
export const requestsFrom = async ({ db }: Stores, email: string, professionalId: string): Promise<string[]> =>
  (await db.leads.find({ professionalId }, ['email']))
    .filter((request) => emailKey(request.email) === emailKey(email)).map(({ _id }) => _id)

/** From now on they are found by the address of whoever has followed them, which may be another. */
export async function accept({ db }: Stores, { email }: Account, invitations: Guest[]): Promise<void> {
  const followed = { _id: oneOf(invitations.map(({ _id }) => _id)) }
  await db.guests.updateAll(followed, (guest) => void Object.assign(guest, { email, enrolledAt: now() }))
}
