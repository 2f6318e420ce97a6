import { Refusal } from '@/both/platform/caller'
import { oneOf, present } from '@/both/platform/selector'
import { clientOf } from '@/both/rights'
import { longestPassword } from '@/both/rules'
import { now } from '@/collections/types'
import { followInvitations } from '@/server/clients/shared/enrolment'
import { tellOfLeads } from '@/server/clients/shared/leads'
import { followPayerEmail } from '@/server/payments/shared/payerEmail'
import { emailAddress, id, optional, text } from '@/server/platform/arguments'
import type { Account } from '@/server/platform/database/documents/types'
import { Duplicate } from '@/server/platform/database/store'
import { type Context, type MemberContext, method } from '@/server/platform/declare'
import { brandOfTeam } from '@/server/platform/mail/brand'
import type { TransactionContext } from '@/server/platform/transaction'
import { expectPassword } from './attempts'
import { formerAddressLetter } from './letters'
import { unknownPassword } from './passwords'
import { emailKey, emailTaken, expectEmail } from './shared/addresses'
import { askToConfirm, markConfirmed, proves } from './shared/confirmation'
import { invitationsTo, requestsFrom } from './shared/invitations'
import { emailQuestions, lettersToStrangers } from './shared/limits'

/** Changes and confirms the email address with which somebody signs in. */

type Changing = MemberContext & Pick<Context, 'connection'>

/** Returns the address as it will be stored. Refuses one that another account has. */
async function usableEmail({ db, caller, limits, connection }: Changing, typed: string): Promise<string> {
  const email = expectEmail(typed)
  limits.count(emailQuestions(connection.address))
  const holder = await db.accounts.findOne({ emailKey: emailKey(email) }, ['emailKey'])
  if (holder && holder._id !== caller.accountId) throw new Refusal(emailTaken)
  return email
}

/** Changes the caller's address. Needs the password: an open page alone must not be enough to take over an account. */
async function changeEmail(context: Changing, typed: string, password?: string): Promise<void> {
  const email = await usableEmail(context, typed)
  if (!password) throw new Refusal('Escribe también tu contraseña. Si no ves dónde, recarga la página.')
  const { email: former, isUnconfirmed } = await expectPassword(context, password)
  const changed = await moveAccount(context, context.caller.accountId, (account) => changeAddress(account, email))
  if (!changed?.isUnconfirmed || emailKey(former) === changed.emailKey) return
  context.afterAnswer(async () => {
    context.limits.count(lettersToStrangers(context.connection.address))
    await askToConfirm(context, email)
  })
  if (isUnconfirmed) return
  context.afterAnswer(async () => {
    const { SUPPORT_EMAIL } = context.settings
    await context.mail.send({ to: former, ...formerAddressLetter(await brandOfTeam(context), SUPPORT_EMAIL) })
  })
}

/** Writes a new address into the account. `formerEmail` is the last confirmed one, to which people may just return. */
function changeAddress(account: Account, email: string): void {
  const [former, next] = [account.isUnconfirmed ? account.formerEmail : account.emailKey, emailKey(email)]
  if (next !== account.emailKey) {
    if (former === next) markConfirmed(account)
    else Object.assign(account, { isUnconfirmed: true, formerEmail: former })
  }
  Object.assign(account, { email, emailKey: next })
  // The link for a new password was mailed to the former address.
  delete account.reset
}

/** Changes an account, and what depends on its address: the person's record, and what waits for its confirmation. */
export async function moveAccount(
  context: TransactionContext, accountId: string, change: (account: Account) => void,
): Promise<Account | undefined> {
  const { db } = context
  let [wasUnconfirmed, former] = [false, '']
  const account = await db.accounts.update(accountId, (stored) => {
    [wasUnconfirmed, former] = [!!stored.isUnconfirmed, stored.email]
    change(stored)
  }).catch((error: unknown) => {
    throw error instanceof Duplicate ? new Refusal(emailTaken) : error
  })
  if (!account) return undefined
  const { email, isUnconfirmed } = account
  const own = { userId: accountId }
  await db.professionals.updateAll(own, ({ personalData }) => void (personalData.email = email))
  await db.clients.updateAll(own, (client) => {
    if (client.personalData.email !== email) client.updatedAt = now()
    Object.assign(client.personalData, { email, isEmailUnconfirmed: isUnconfirmed })
  })
  if (emailKey(former) !== emailKey(email)) await moveFirstContacts(context, account, former)
  if (wasUnconfirmed && !isUnconfirmed) {
    await followInvitations(context, account)
    const owner = await db.professionals.findOne({ userId: accountId }, [])
    if (owner) tellOfLeads(context, owner._id)
  }
  return account
}

/**
 * Writes a client's new address into her accepted invitations and her requests, by which they are found, and deleted
 * with her. Open invitations stay: they may be for somebody else, whose address she has typed by mistake.
 */
async function moveFirstContacts(context: TransactionContext, account: Account, former: string): Promise<void> {
  const [{ db }, { email }] = [context, account]
  const client = await db.clients.findOne({ userId: account._id }, ['subscriptionData.professionalId'])
  if (!client) return
  const teamId = client.subscriptionData.professionalId
  const invitations = await invitationsTo(context, former, teamId, { type: 'client', enrolledAt: present })
  await db.guests.updateAll({ _id: oneOf(invitations.map(({ _id }) => _id)) }, (guest) => void (guest.email = email))
  const requests = await requestsFrom(context, former, teamId)
  await db.leads.updateAll({ _id: oneOf(requests) }, (request) => void (request.email = email))
}

/** Changes the account with this address, for somebody who has read a mail there. Refuses if it has a new address. */
async function changeByLink(
  context: Context, email: string, proof: string, change: (account: Account) => void,
): Promise<Account | undefined> {
  const [key, deadLink] = [emailKey(email), new Refusal('Este enlace ya no es válido.')]
  const known = await context.db.accounts.findOne({ emailKey: key }, [])
  if (!known || !proves(context, email, proof)) throw deadLink
  return moveAccount(context, known._id, (account) => {
    if (account.emailKey !== key) throw deadLink
    change(account)
  })
}

const proof = text(100)
const password = optional(text(longestPassword))

export const emailMethods = {
  /** Returns the present address, after checking that this one can replace it. Changes nothing, despite its name. */
  removeEmail: method('member', [emailAddress], async (context, email) => {
    await usableEmail(context, email)
    const account = await context.db.accounts.get(context.caller.accountId, ['email'])
    return account ? [{ address: account.email }] : []
  }),

  addEmailClient: method('client', [emailAddress, password], changeEmail, { fleeting: true }),
  addEmail: method('trainer', [emailAddress, password], changeEmail, { fleeting: true }),

  /**
   * Corrects the address of a client who has signed up with a typing mistake, or with somebody else's address. If that
   * person has taken it back, the client may be an impostor: the old password ends, and only a mail to the new address
   * lets the client in again. The client has to request that mail: after another mistake it would let a stranger read
   * the client's health data.
   */
  correctClientEmail: method('owner', [id, emailAddress], async (context, clientId, typed) => {
    const email = await usableEmail(context, typed)
    const { userId } = await clientOf(context.db, context.caller, clientId)
    await moveAccount(context, userId, (account) => {
      if (!account.isUnconfirmed || account.formerEmail) {
        throw new Refusal('Este cliente ya ha confirmado un email, y solo él puede cambiarlo.')
      }
      if (!account.email) account.password = unknownPassword()
      Object.assign(account, { email, emailKey: emailKey(email) })
      delete account.reset
    })
  }, { fleeting: true }),

  /** Mails the link for `confirmEmail` and `disownEmail` again. */
  sendConfirmation: method('anyone', [emailAddress], async (context, email) => {
    const { db, limits, connection } = context
    limits.count(emailQuestions(connection.address), lettersToStrangers(connection.address))
    const account = await db.accounts.findOne({ emailKey: emailKey(email) })
    if (!account?.isUnconfirmed) throw new Refusal('Este email ya está confirmado. Entra, o recupera tu contraseña.')
    await context.commit()
    await askToConfirm(context, account.email)
  }),

  confirmEmail: method('anyone', [emailAddress, proof], async (context, email, given) => {
    const { caller } = context
    const confirmed = await changeByLink(context, email, given, (account) => {
      // The account has an owner already, and a typing mistake may have sent the link to a stranger.
      if (account.formerEmail && (caller.kind === 'visitor' || caller.accountId !== account._id)) {
        throw new Refusal('Inicia sesión en este dispositivo y abre otra vez el enlace.')
      }
      markConfirmed(account)
    })
    if (confirmed) await followPayerEmail(context, confirmed._id)
  }),

  /** Takes an address away from an account that somebody else has created with it, or changed to it. */
  disownEmail: method('anyone', [emailAddress, proof], async (context, email, given) => {
    await changeByLink(context, email, given, (account) => {
      if (!account.isUnconfirmed) throw new Refusal('Este email ya está confirmado.')
      if (account.isPaying) {
        throw new Refusal('Con esta cuenta se está pagando ahora mismo. Inténtalo dentro de media hora.')
      }
      disown(account)
    })
  }),
}

/**
 * Gives the account its former address back, or none. Without one its logins end, so that somebody who posed as a
 * client no longer reads what trainers write about her. Only business owners stay signed in, to correct the address.
 */
function disown(account: Account): void {
  const { _id, formerEmail, roles } = account
  Object.assign(account, { email: formerEmail ?? '', emailKey: formerEmail ?? `sin email ${_id}` })
  if (formerEmail) markConfirmed(account)
  else if (!roles.includes('professional')) account.logins = []
  delete account.reset
}
