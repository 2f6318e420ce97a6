import { z } from 'zod'
import { notAllowed, Refusal } from '@/both/platform/caller'
import { missing } from '@/both/platform/selector'
import { isEmail } from '@/both/rules'
import type { Guest } from '@/collections/guests'
import { nothingMissed } from '@/collections/people'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import { linkTags, tagQuery } from '@/server/clients/shared/signUpTags'
import { hasFreePlace } from '@/server/clients/shared/teamClients'
import { emailAddress, id, optional, text } from '@/server/platform/arguments'
import type { Account } from '@/server/platform/database/documents/types'
import { newId } from '@/server/platform/database/store'
import { type Context, method, publication } from '@/server/platform/declare'
import { logos, takeGuestPhoto } from '@/server/platform/files/methods'
import { limit, TooOften } from '@/server/platform/limits/limits'
import { query } from '@/server/platform/live/liveQuery'
import { type Brand, brandOfTeam } from '@/server/platform/mail/brand'
import type { Letter } from '@/server/platform/mail/letter'
import type { Mail } from '@/server/platform/mail/mail'
import { recipient } from '@/server/platform/mail/recipients'
import { brandFields } from './fields'
import { invitationLetter, joinedLetter, welcomeLetter } from './letters'
import { emailKey, emailTaken } from './shared/addresses'
import { askToConfirm, confirmBy, proofOf } from './shared/confirmation'
import { accept, openInvitations } from './shared/invitations'
import { emailQuestions, lettersToStrangers } from './shared/limits'
import { addTrainer, newcomer } from './shared/newcomers'

/** Invitations. Trainers send them to clients, and owners also to collaborators, who join their team. */

const invitation = z.object({
  email: emailAddress.refine(isEmail),
  name: text(100),
  surname: text(100),
  type: z.enum(['client', 'collaborator']),
  /** For clients: the id of one of the team's plans, or "invitation" for none. */
  plan: optional(text(100)),
  /** For clients: the tags that they get at the sign-up. */
  tags: optional(linkTags),
})

/** Lower than the limit for fixed mails to a person, so that some are left for the way back to an account. */
const toRecipient = limit('invitations to a person', {
  most: 10, per: 'day', reason: 'Esta persona ya ha recibido muchas invitaciones.',
})
const ofTeam = limit('invitations of a team', {
  most: 300, per: 'day', reason: 'Tu equipo ha enviado muchas invitaciones.',
})

export const invitationMethods = {
  /** Mails an invitation. Returns its link, which can be passed on in other ways too, and whether the mail was sent. */
  addGuest: method('trainer', [invitation], async (context, { plan = 'invitation', tags, ...invited }) => {
    const { db, caller, connection } = context
    const isClient = invited.type === 'client'
    if (!isClient && caller.role !== 'professional') throw notAllowed()
    const owner = await db.professionals.get(caller.teamId)
    const isPlan = plan === 'invitation'
      || owner?.paymentsData?.products?.some((product) => product.id === plan && !product.removed)
    if (isClient && !isPlan) throw new Refusal('Selecciona un plan')
    if (isClient && owner && !(await hasFreePlace(context, owner))) throw new Refusal(noPlaceToOffer)
    await (isClient ? expectNoClient : expectNoAccount)(context, invited.email)

    const takeBack = context.limits.count(ofTeam(caller.teamId), lettersToStrangers(connection.address))
    const guest: Guest = {
      _id: newId(),
      ...invited,
      name: invited.name.toUpperCase(),
      surname: invited.surname.toUpperCase(),
      ...(isClient && { plan }),
      professionalId: caller.trainerId,
      createdAt: now(),
    }
    const brand = await brandOfTeam(context, caller.teamId)
    const given = isClient && tags?.length ? `&${tagQuery(context, caller.teamId, tags)}` : ''
    const url = brand.address + pathFor(guest, owner) + given
    await db.guests.insert(guest)
    await context.commit({
      async undo() {
        takeBack()
        await db.guests.remove(guest._id)
      },
    })
    // Only the mailed link also proves that its reader owns the address. The trainer's copy of it does not.
    const mailed = `${url.replace('email=', 'para=')}${isClient ? '&' : '?'}proof=${proofOf(context, guest.email)}`
    const letter = await letterTo(context, guest, brand, mailed)
    return { url, isMailed: await isSent(context, { to: guest.email, ...letter }) }
  }),

  /**
   * Makes the account that this page has just created a collaborator of the team that has sent the invitation. Having
   * its link is enough: the address to which it was mailed may have a typing mistake.
   */
  createCollaborator: method('anyone', [id, optional(text(100))], async (context, guestId, proof) => {
    const { db } = context
    // The lock lets only one person join if several use the link at the same time.
    await context.lock(`invitation ${guestId}`)
    const account = await confirmBy(context, await newcomer(context), proof)
    const guest = await db.guests.get(guestId)
    if (guest?.type !== 'collaborator' || guest.enrolledAt) throw new Refusal('Esta invitación ya no es válida.')

    const { name, surname, professionalId } = guest
    const joining: Professional = {
      _id: newId(),
      userId: account._id,
      guestId,
      personalData: { name, surname, email: account.email },
      subscriptionData: { teamProfessional: professionalId, compliance: nothingMissed },
      notifications: { chat: false, task: false },
      createdAt: now(),
    }
    const profileId = await takeGuestPhoto(context, guestId, joining)
    if (profileId) joining.personalData.images = { profileId }
    await addTrainer(context, account, 'collaborator', joining)
    // Accepts all invitations from the team: an open one would let the person in again after being removed.
    await accept(context, account, await openInvitations(context, account, professionalId, 'collaborator', guestId))
    // Two steps, since the failure of one mail must not stop the other.
    context.afterAnswer(() => welcome(context, guest, account))
    context.afterAnswer(() => tellInviting(context, guest))
  }),
}

/**
 * Returns the mail of an invitation. Anybody can become a trainer within a minute. Until a trainer has confirmed an
 * address, strangers see Korvana's logo and sender, and of the trainer's own words only the name of the business.
 */
async function letterTo(context: Context<'trainer'>, guest: Guest, brand: Brand, link: string): Promise<Letter> {
  const account = await context.db.accounts.get(context.caller.accountId, ['isUnconfirmed'])
  return account?.isUnconfirmed
    ? invitationLetter(await brandOfTeam(context), brand.name.slice(0, 60), { type: guest.type }, link)
    : invitationLetter(brand, brand.name, guest, link)
}

/**
 * Sends the mail, and returns false if this person has got too many invitations. That is not a failure: strangers may
 * have sent those, and the trainer still has the link.
 */
async function isSent({ limits, mail }: Pick<Context, 'limits' | 'mail'>, letter: Mail): Promise<boolean> {
  try {
    const takeBack = limits.count(toRecipient(recipient(letter.to)))
    await mail.send(letter).catch((error: unknown) => {
      takeBack()
      throw error
    })
    return true
  } catch (error) {
    if (error instanceof TooOften) return false
    throw error
  }
}

/** The refusal if the team is full, since the invited person could not sign up. */
const noPlaceToOffer =
  'No te quedan plazas libres, y esta persona no podría registrarse. El límite de plazas se cambia en «Pagos».'

/** Refuses people with an account, who could not sign up again. The team's clients get offers in their file. */
async function expectNoClient({ db, caller, limits, connection }: Context<'trainer'>, email: string): Promise<void> {
  limits.count(emailQuestions(connection.address))
  const holder = await db.accounts.findOne({ emailKey: emailKey(email) }, ['roles', 'isUnconfirmed'])
  // With the mailed link, the caller would take the address away from their own account.
  if (holder?._id === caller.accountId) throw new Refusal('Este es el email de tu cuenta. Para probar, usa otro.')
  const his = { 'userId': holder?._id ?? '', 'subscriptionData.professionalId': caller.teamId }
  const client = await db.clients.findOne(his, ['subscriptionData.archived'])
  const place = client?.subscriptionData?.archived ? ', entre los archivados' : ''
  if (client) throw new Refusal(`Esta persona ya es cliente de tu equipo${place}.`)
  // Unconfirmed accounts do not count: the mailed link takes the address back from anybody else who signed up with it.
  if (!holder?.roles.length || holder.isUnconfirmed) return
  const orWait = holder.roles.includes('client')
    ? ', o espera a que su entrenador anterior la elimine de sus clientes'
    : ''
  throw new Refusal('Esta persona ya tiene una cuenta con este email, y con él no puede registrarse otra vez. '
    + `Invítala con otro email${orWait}.`)
}

/** Returns the path at which the invited person signs up. For clients the form is filled in as far as possible. */
function pathFor({ _id, type, plan = 'invitation', email, name, surname }: Guest, owner?: Professional): string {
  if (type === 'collaborator') return `/invitacion-equipo/${_id}`
  const prefilled = new URLSearchParams({ product: plan, email, name, surname, invitation: _id })
  return `/checkout-form/${owner?.personalData.subdomain}?${prefilled}`
}

/** Refuses to invite a collaborator who has an account: they join by signing up, which needs a new address. */
async function expectNoAccount({ db, limits, connection }: Context<'trainer'>, email: string): Promise<void> {
  limits.count(emailQuestions(connection.address))
  const holder = await db.accounts.findOne({ emailKey: emailKey(email) }, ['roles'])
  if (holder?.roles.length) throw new Refusal(`${emailTaken} Para unirse a tu equipo, esa persona necesita otro.`)
}

async function welcome(context: Context, guest: Guest, { email, isUnconfirmed }: Account): Promise<void> {
  if (isUnconfirmed) return askToConfirm(context, email)
  const brand = await brandOfTeam(context, guest.professionalId)
  await context.mail.send({ to: email, ...welcomeLetter(brand, guest, `${brand.address}/login`) })
}

/** Mails the trainer whose invitation was accepted. */
async function tellInviting(context: Context, guest: Guest): Promise<void> {
  const { db, mail, settings } = context
  const inviting = await db.professionals.get(guest.professionalId)
  if (!inviting) return
  const brand = await brandOfTeam(context, guest.professionalId)
  await mail.send({ to: inviting.personalData.email, ...joinedLetter(brand, guest, `${settings.ROOT_URL}/equipo`) })
}

export const invitationPublications = {
  /** The invitation to a team, for everybody who has its link. */
  guestExposed: publication('anyone', [id], (_, guestId) => [
    query('guests', { _id: guestId, type: 'collaborator' }, ['name', 'surname', 'professionalId', 'enrolledAt']),
    // Only while it is open: later it has the new member's address, and a stranger may have the link by mistake.
    query('guests', { _id: guestId, type: 'collaborator', enrolledAt: missing }, ['email']),
  ]),

  /** The brand of the trainer who has sent the invitation. */
  profesionalExposedForGuest: publication('anyone', [id], async (context, guestId) => {
    const [guest] = await context.follow(
      query('guests', { _id: guestId, type: 'collaborator' }, ['professionalId']),
    )
    if (!guest) return []
    const inviting = { _id: guest.professionalId }
    return [query('professionals', inviting, brandFields), ...(await logos(context, inviting))]
  }),
}
