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

/** Turns an account into a client, with or without a payment. */

const health = z.enum(['si', 'no'])

/** The answers of the sign-up. */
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

/** Refuses if the team has no free place. The caller has to hold the lock `places` of the team. */
export async function expectFreePlace(context: TransactionContext, owner: Professional): Promise<void> {
  if (!(await hasFreePlace(context, owner))) throw new Refusal(noPlaceLeft, 'noPlaceLeft')
}

/** The content of a signed sign-up link. */
interface Link {
  tags: string[]
  /** The collaborator who has shared the link, and looks after the new client. */
  sharedBy?: string | null
}

/** Creates the record of an account that has just got its role, as a guest, and sends the welcome messages. */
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
  // The link of an invitation proves who signs up, even with another address. Somebody who has only typed an invited
  // address may be anybody: the invitation stays open, and the trainer is told.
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

/** Accepts the invitations of a client who has confirmed the invited address only after the sign-up. */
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
  // The locks keep these trainers from being removed from the team before the commit.
  for (const trainerId of [...inviting].sort()) await context.lock(`trainer ${trainerId}`)
  const members = await context.db.professionals.find({ 'subscriptionData.teamProfessional': owner._id })
  const trainers = members.filter(({ _id }) => inviting.has(_id))
  return {
    owner,
    isInviting: invitations.length > 0,
    // An owner who works alone looks after every client.
    trainerIds: members.length ? trainers.map(({ _id }) => _id) : [owner._id],
    forms: [owner, ...trainers].flatMap(({ forms }) => forms ?? []),
  }
}

/** Mails the collaborator who has shared the link. Nobody assigns this client, so there is no other notice. */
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

/** Sends the owner's welcome message, which is the same for all new clients. */
async function greet(
  context: TransactionContext, { _id, userId, preferences }: Professional, client: Client,
): Promise<void> {
  const message = preferences?.chat?.welcomeMsg
  if (!message) return
  const caller = { kind: 'trainer', accountId: userId, role: 'professional', trainerId: _id, teamId: _id } as const
  const asOwner = { ...context, caller, ...marksOf(newId(), now()) }
  await runMutation(asOwner, mutations.addMessage, message, client._id, 'clients')
}
