import { z } from 'zod'
import { mutations } from '@/both/chat/mutations'
import { noPlaceLeft } from '@/both/payments/texts'
import { Refusal } from '@/both/platform/caller'
import { marksOf } from '@/both/platform/protocol'
import { isHeight } from '@/both/rules'
import type { Client, FirstAnswers } from '@/collections/clients'
import type { Guest } from '@/collections/guests'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { emailKey } from '@/server/account/shared/addresses'
import { confirmBy, greetNewcomer } from '@/server/account/shared/confirmation'
import { accept, openInvitations } from '@/server/account/shared/invitations'
import { day, id, optional, shapeOf, text } from '@/server/platform/arguments'
import type { Account } from '@/server/platform/database/documents/types'
import { newId } from '@/server/platform/database/store'
import { brandOfTeam, clientLogin } from '@/server/platform/mail/brand'
import { isConfirmed } from '@/server/platform/mail/recipients'
import { runMutation } from '@/server/platform/mutations'
import type { TransactionContext } from '@/server/platform/transaction'
import { firstRecord, sendFirstForms, type Team } from '../firstRecord'
import { newClientLetter, sharedLinkLetter } from '../letters'
import { personName } from '../profile'
import { insertRecentTask } from './recentTasks'
import { gatherClientTags, hasFreePlace } from './teamClients'

/** What makes somebody a client, whether he has paid or not. */

const health = z.enum(['si', 'no'])

/** What the sign-up asks. */
export const signUpAnswers = shapeOf<FirstAnswers>()({
  invitation: optional(id),
  proof: optional(text(100)),
  name: personName,
  surname: personName,
  gender: optional(z.enum(['male', 'female'])),
  /** The goal, in words. */
  target: optional(text(200)),
  birthdate: day,
  weight: text(20).refine((typed) => Number(typed) > 0),
  height: text(20).refine(isHeight),
  parq1: health,
  parq2: health,
  parq3: health,
  parq4: health,
  parq5: health,
  parq6: health,
  parq7: health,
})

export async function ownerOf({ db }: Pick<TransactionContext, 'db'>, professionalId: string): Promise<Professional> {
  const owner = await db.professionals.get(professionalId)
  if (!owner || owner.subscriptionData.teamProfessional) throw new Refusal('No encontramos a este entrenador.')
  return owner
}

/** To be asked while holding the lock `places` of the team. */
export async function expectFreePlace(context: TransactionContext, owner: Professional): Promise<void> {
  if (!(await hasFreePlace(context, owner))) throw new Refusal(noPlaceLeft, 'noPlaceLeft')
}

/** What a signed link says. */
interface Link {
  tags: string[]
  /** The collaborator whose client he becomes. */
  sharedBy?: string | null
}

/** Gives an account that has just got the role its record, as a guest, and welcomes him. */
export async function enrol(
  context: TransactionContext,
  newcomer: Account,
  owner: Professional,
  answers: FirstAnswers,
  { tags, sharedBy }: Partial<Link> = {},
): Promise<Client> {
  const account = await confirmBy(context, newcomer, answers.proof)
  const open = await openInvitations(context, account, owner._id, 'client', answers.invitation)
  const link = open.find(({ _id }) => _id === answers.invitation)
  // The link shows who is invited, whatever address she gives. Who has only typed an invited one may be anybody: the
  // trainer hears of it, and goes on waiting for her.
  const invitations = open.filter(({ email }) =>
    !account.isUnconfirmed || (link && emailKey(email) === emailKey(link.email)))
  const team = await teamFor(context, owner, invitations, sharedBy)
  const client = await context.db.clients.insert(firstRecord(account, answers, team, tags))
  await accept(context, account, invitations)
  if (invitations.length < open.length) await insertRecentTask(context, client, false, 'invitedAddress')
  if (tags?.length) await gatherClientTags(context, owner._id)
  if (sharedBy && team.trainerIds.includes(sharedBy)) context.afterAnswer(() => tellSharing(context, client, sharedBy))
  context.afterCommit(() => greet(context, owner, client))
  context.afterAnswer(() =>
    account.isUnconfirmed ? greetNewcomer(context, account.email) : mailWelcome(context, client))
  return client
}

/** What enrolling does for the invited, for a client who has only now shown that the invited address is his. */
export async function followInvitations(context: TransactionContext, account: Account): Promise<void> {
  const { db } = context
  const client = await db.clients.findOne({ userId: account._id }, ['subscriptionData.professionalId'])
  if (!client) return
  const teamId = client.subscriptionData.professionalId
  const invitations = await openInvitations(context, account, teamId, 'client')
  if (!invitations.length) return
  const owner = await ownerOf(context, teamId)
  const { trainerIds, forms } = await teamFor(context, owner, invitations)
  await db.clients.update(client._id, ({ personalData, subscriptionData }) => {
    subscriptionData.collaboratorId = [...new Set([...(subscriptionData.collaboratorId ?? []), ...trainerIds])]
    sendFirstForms(personalData, forms.filter((form) => !owner.forms?.includes(form)))
  })
  await accept(context, account, invitations)
}

async function teamFor(
  context: TransactionContext, owner: Professional, invitations: Guest[], sharedBy?: string | null,
): Promise<Team> {
  const inviting = new Set([...invitations.map(({ professionalId }) => professionalId), ...sharedBy ? [sharedBy] : []])
  // Who is still in the team now is not removed from it meanwhile.
  for (const trainerId of [...inviting].sort()) await context.lock(`trainer ${trainerId}`)
  const members = await context.db.professionals.find({ 'subscriptionData.teamProfessional': owner._id })
  const trainers = members.filter(({ _id }) => inviting.has(_id))
  return {
    owner,
    isInviting: invitations.length > 0,
    // An owner who works alone has nobody to assign clients to but himself.
    trainerIds: members.length ? trainers.map(({ _id }) => _id) : [owner._id],
    forms: [owner, ...trainers].flatMap(({ forms }) => forms ?? []),
  }
}

/** Nobody has assigned him this client: he would not know of her. */
async function tellSharing(
  context: TransactionContext, { _id, personalData, subscriptionData }: Client, trainerId: string,
): Promise<void> {
  const trainer = await context.db.professionals.get(trainerId, ['personalData.name', 'personalData.email', 'userId'])
  const { name = '', email = '' } = trainer?.personalData ?? {}
  if (!await isConfirmed(context, email)) return
  const brand = await brandOfTeam(context, subscriptionData.professionalId)
  const letter = sharedLinkLetter(brand, name, personalData, `${brand.address}/clientes/${_id}/informacion`)
  await context.mail.send({ to: email, ...letter })
}

async function mailWelcome(context: TransactionContext, { personalData, subscriptionData }: Client): Promise<void> {
  const brand = await brandOfTeam(context, subscriptionData.professionalId)
  const letter = newClientLetter(brand, personalData, clientLogin(brand, personalData.email))
  await context.mail.send({ to: personalData.email, ...letter })
}

/** The owner's first message, which he has written once for all new clients. */
async function greet(
  context: TransactionContext, { _id, userId, preferences }: Professional, client: Client,
): Promise<void> {
  const message = preferences?.chat?.welcomeMsg
  if (!message) return
  const caller = { kind: 'trainer', accountId: userId, role: 'professional', trainerId: _id, teamId: _id } as const
  const asOwner = { ...context, caller, ...marksOf(newId(), now()) }
  await runMutation(asOwner, mutations.addMessage, message, client._id, 'clients')
}
