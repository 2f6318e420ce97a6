import { z } from 'zod'
import { Refusal } from '@/both/caller'
import { bodies } from '@/both/chat/bodies'
import { bodyWeightId } from '@/both/evolution/metrics'
import { missing, oneOf } from '@/both/selector'
import type { New } from '@/both/store'
import type { Client, ClientPersonalData, FirstAnswers } from '@/collections/clients'
import type { FormTemplate } from '@/collections/forms'
import type { Guest } from '@/collections/guests'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { emailKey } from '@/server/account/shared/payers'
import { sendForm } from '@/server/forms/shared/sendForm'
import { day, optional, text } from '@/server/platform/arguments'
import { runBody } from '@/server/platform/bodies'
import type { Account } from '@/server/platform/database/documents'
import { newId } from '@/server/platform/database/store'
import { brandOfTeam } from '@/server/platform/mail/brand'
import type { Whole } from '@/server/platform/transaction'
import { newClientLetter } from '../letters'
import { personName } from '../profile'
import { gatherClientTags, hasFreePlace } from './teamClients'

/** What makes somebody a client, whether he has paid or not. */

const number = text(20).refine((typed) => Number(typed) > 0)
const health = z.enum(['si', 'no'])

/** What the sign-up asks. */
export const signUpAnswers = z.object({
  name: personName,
  surname: personName,
  gender: optional(z.enum(['male', 'female'])),
  /** The goal, in words. */
  target: optional(text(200)),
  birthdate: day,
  weight: number,
  height: number,
  parq1: health,
  parq2: health,
  parq3: health,
  parq4: health,
  parq5: health,
  parq6: health,
  parq7: health,
})

export async function ownerOf({ db }: Pick<Whole, 'db'>, professionalId: string): Promise<Professional> {
  const owner = await db.professionals.get(professionalId)
  if (!owner || owner.subscriptionData.teamProfessional) throw new Refusal('No encontramos a este entrenador.')
  return owner
}

/** To be asked while holding the lock `places` of the team. */
export async function expectFreePlace(context: Whole, owner: Professional): Promise<void> {
  if (!(await hasFreePlace(context, owner))) throw new Refusal('Ya no quedan plazas libres con este entrenador.')
}

/** Gives an account that has just got the role its record, as a guest, and welcomes him. */
export async function enrol(
  context: Whole,
  account: Account,
  owner: Professional,
  answers: FirstAnswers,
  tags?: string[],
): Promise<Client> {
  const invitations = await invitationsOf(context, account, owner)
  const client = await context.db.clients.insert(newClient(account, owner, answers, invitations, tags))
  for (const { _id } of invitations.open) {
    await context.db.guests.update(_id, (guest) => void (guest.enrolledAt = now()))
  }
  if (tags) await gatherClientTags(context, owner._id)
  context.afterCommit(() => greet(context, owner, client))
  context.afterAnswer(() => mailWelcome(context, client))
  return client
}

interface Invitations {
  open: Guest[]
  /** The members of the team who have invited the client: they look after him. */
  trainerIds: string[]
  /** The form templates of those members. */
  forms: FormTemplate[]
}

async function invitationsOf({ db, lock }: Whole, account: Account, owner: Professional): Promise<Invitations> {
  const ofTeam = { 'subscriptionData.teamProfessional': owner._id }
  const memberIds = (await db.professionals.find(ofTeam, [])).map(({ _id }) => _id)
  const sent = await db.guests.find({
    professionalId: oneOf([owner._id, ...memberIds]),
    type: 'client',
    enrolledAt: missing,
  })
  const open = sent.filter(({ email }) => emailKey(email) === account.emailKey)
  const inviting = new Set(open.map((guest) => guest.professionalId))
  // Who is still in the team now is not removed from it meanwhile.
  for (const trainerId of [...inviting].sort()) await lock(`trainer ${trainerId}`)
  const members = await db.professionals.find(ofTeam)
  const trainers = members.filter(({ _id }) => inviting.has(_id))
  return {
    open,
    forms: trainers.flatMap((trainer) => trainer.forms ?? []),
    // An owner who works alone has nobody to assign clients to but himself.
    trainerIds: members.length ? trainers.map(({ _id }) => _id) : [owner._id],
  }
}

function newClient(
  account: Account,
  owner: Professional,
  { name: first, surname, gender, target = '', birthdate, weight, height, ...given }: FirstAnswers,
  { trainerIds, forms }: Invitations,
  tags?: string[],
): New<Client> {
  const at = now()
  const goalText = `Objetivo en formulario de registro: ${target}`
  const personalData: ClientPersonalData = {
    name: first,
    surname,
    email: account.email,
    birthdate: `${birthdate}T00:00:00.000Z`,
    gender,
    notes: goalText,
    parQ: [given.parq1, given.parq2, given.parq3, given.parq4, given.parq5, given.parq6, given.parq7],
  }
  for (const form of [...(owner.forms ?? []), ...forms]) {
    if (form.automatic && form.questions.length) sendForm(personalData, form, newId())
  }
  const bodyWeight = {
    id: bodyWeightId, name: 'Peso corporal', unit: 'kg',
    current: weight, goal: weight, data: [{ t: at, y: weight }], updatedAt: at,
  }
  const customMetrics = (owner.customMetrics ?? []).filter((metric) => metric.id !== bodyWeightId)
  return {
    userId: account._id,
    tags: tags && [...new Set(tags)],
    personalData,
    subscriptionData: {
      professionalId: owner._id,
      collaboratorId: trainerIds,
      compliance: { day: 100, week: 100, month: 100 },
      status: 'activeGuest',
      plan_name: 'Invitado',
    },
    evolution: {
      height,
      goalText,
      metrics: [
        bodyWeight,
        ...customMetrics.map((metric) => ({ id: metric.id, name: metric.name, unit: metric.unit })),
      ],
    },
    notifications: { chat: false, task: false },
    consents: { terms: true, updateDate: at },
    createdAt: at,
  }
}

async function mailWelcome(context: Whole, { personalData, subscriptionData }: Client): Promise<void> {
  const brand = await brandOfTeam(context, subscriptionData.professionalId)
  const letter = newClientLetter(brand, personalData, `${brand.address}/login-clientes`)
  await context.mail.send({ to: personalData.email, ...letter })
}

/** The owner's first message, which he has written once for all new clients. */
async function greet(context: Whole, { _id, userId, preferences }: Professional, client: Client): Promise<void> {
  const message = preferences?.chat?.welcomeMsg
  if (!message) return
  const caller = { kind: 'trainer', accountId: userId, role: 'professional', trainerId: _id, teamId: _id } as const
  await runBody({ ...context, caller, newId }, bodies.addMessage, message, client._id, 'clients')
}
