import { z } from 'zod'
import { Refusal } from '@/both/caller'
import { bodies } from '@/both/chat/bodies'
import { bodyWeightId } from '@/both/evolution/metrics'
import { isEmail } from '@/both/rules'
import { missing, oneOf } from '@/both/selector'
import type { New } from '@/both/store'
import type { Client, ClientPersonalData } from '@/collections/clients'
import type { Guest } from '@/collections/guests'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { emailQuestions } from '@/server/account/shared/limits'
import { giveRole, newcomer } from '@/server/account/shared/newcomers'
import { sendForm } from '@/server/forms/shared/sendForm'
import { day, emailAddress, id, optional, text } from '@/server/platform/arguments'
import { runBody } from '@/server/platform/bodies'
import type { Account } from '@/server/platform/database/documents'
import { newId } from '@/server/platform/database/store'
import { type Context, method } from '@/server/platform/declare'
import { limit } from '@/server/platform/limits'
import { brandOfTeam } from '@/server/platform/mail/brand'
import { newClientLetter } from './letters'
import { personName } from './profile'
import { gatherClientTags, hasFreePlace } from './shared/teamClients'

/** How somebody becomes a client without paying. Everything here is called by visitors. */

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

async function ownerOf({ db }: Pick<Context, 'db'>, professionalId: string): Promise<Professional> {
  const owner = await db.professionals.get(professionalId)
  if (!owner || owner.subscriptionData.teamProfessional) throw new Refusal('No encontramos a este entrenador.')
  return owner
}

const newLeads = limit('leads', {
  most: 60, per: 'hour', reason: 'Se han enviado demasiadas solicitudes desde tu conexión.',
})

export const clientSignUpMethods = {
  /** A sign-up that broke off leaves an account that is nobody's yet, and can be taken up again. */
  checkEmailNotExist: method('anyone', [emailAddress], async ({ db, limits, connection }, email) => {
    limits.count(emailQuestions(connection.address))
    const account = await db.accounts.findOne({ emailKey: email.trim().toLowerCase() })
    return !account?.roles.length
  }),

  checkVacancies: method('anyone', [id], async (context, professionalId) =>
    hasFreePlace(context, await ownerOf(context, professionalId))),

  /** Remembers whom the trainer had no place for, once. */
  saveLead: method(
    'anyone',
    [emailAddress, text(100), text(100), id, optional(z.object({ id: text(100) }))],
    async (context, email, first, surname, professionalId, chosen) => {
      if (!isEmail(email.trim())) throw new Refusal('Email no válido')
      context.limits.count(newLeads(context.connection.address))
      const { leads } = context.db
      const { paymentsData } = await ownerOf(context, professionalId)
      const plan = paymentsData?.products?.find((product) => product.id === chosen?.id)
      const lead = { email: email.trim(), name: first, surname, professionalId, plan, createdAt: now() }
      const known = await leads.findOne({ professionalId, email: lead.email })
      if (known) await leads.update(known._id, (stored) => void Object.assign(stored, lead))
      else await leads.insert(lead)
    },
  ),

  /** Makes the account that this page has just signed up a client of the trainer's, if there is a free place. */
  createClient: method(
    'anyone',
    [signUpAnswers, id, optional(z.array(text(100)).max(50))],
    async (context, answers, professionalId, tags) => {
      const account = await newcomer(context)
      const owner = await ownerOf(context, professionalId)
      await context.lock(`places ${owner._id}`)
      if (!(await hasFreePlace(context, owner))) throw new Refusal('Ya no quedan plazas libres con este entrenador.')
      await giveRole(context, account, 'client')
      const invitations = await invitationsOf(context, account, owner)
      const client = await context.db.clients.insert(newClient(account, owner, answers, invitations, tags))
      for (const { _id } of invitations.open) {
        await context.db.guests.update(_id, (guest) => void (guest.enrolledAt = now()))
      }
      if (tags) await gatherClientTags(context, owner._id)
      context.afterCommit(() => greet(context, owner, client))
      context.afterAnswer(() => mailWelcome(context, client))
    },
  ),
}

interface Invitations {
  open: Guest[]
  /** The members of the team who have invited the client: they look after him. */
  trainerIds: string[]
}

async function invitationsOf({ db }: Context, account: Account, owner: Professional): Promise<Invitations> {
  const members = await db.professionals.find({ 'subscriptionData.teamProfessional': owner._id })
  const memberIds = members.map(({ _id }) => _id)
  const sent = await db.guests.find({
    professionalId: oneOf([owner._id, ...memberIds]),
    type: 'client',
    enrolledAt: missing,
  })
  const open = sent.filter(({ email }) => email.trim().toLowerCase() === account.emailKey)
  const inviting = open.map((guest) => guest.professionalId).filter((trainerId) => memberIds.includes(trainerId))
  // An owner who works alone has nobody to assign clients to but himself.
  return { open, trainerIds: members.length ? [...new Set(inviting)] : [owner._id] }
}

function newClient(
  account: Account,
  owner: Professional,
  { name: first, surname, gender, target = '', birthdate, weight, height, ...given }: z.output<typeof signUpAnswers>,
  { trainerIds }: Invitations,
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
  for (const form of owner.forms ?? []) {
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

async function mailWelcome(context: Context, { personalData, subscriptionData }: Client): Promise<void> {
  const brand = await brandOfTeam(context, subscriptionData.professionalId)
  const letter = newClientLetter(brand, personalData, `${context.settings.ROOT_URL}/login-clientes`)
  await context.mail.send({ to: personalData.email, ...letter })
}

/** The owner's first message, which he has written once for all new clients. */
async function greet(context: Context, { _id, userId, preferences }: Professional, client: Client): Promise<void> {
  const message = preferences?.chat?.welcomeMsg
  if (!message) return
  const caller = { kind: 'trainer', accountId: userId, role: 'professional', trainerId: _id, teamId: _id } as const
  await runBody({ ...context, caller }, bodies.addMessage, message, client._id, 'clients')
}
