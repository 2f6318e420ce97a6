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

/** The address with which one signs in: changing it, and showing whose it is. */

type Changing = MemberContext & Pick<Context, 'connection'>

/** The address as it will be stored, if the caller may have it. */
async function usableEmail({ db, caller, limits, connection }: Changing, typed: string): Promise<string> {
  const email = expectEmail(typed)
  limits.count(emailQuestions(connection.address))
  const holder = await db.accounts.findOne({ emailKey: emailKey(email) }, ['emailKey'])
  if (holder && holder._id !== caller.accountId) throw new Refusal(emailTaken)
  return email
}

/** An open page is not enough to take an account: whoever changes its address knows the password too. */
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

/** Until the new address is confirmed, the last one that was stays known. Who goes back to that has nothing to show. */
function changeAddress(account: Account, email: string): void {
  const [former, next] = [account.isUnconfirmed ? account.formerEmail : account.emailKey, emailKey(email)]
  if (next !== account.emailKey) {
    if (former === next) markConfirmed(account)
    else Object.assign(account, { isUnconfirmed: true, formerEmail: former })
  }
  Object.assign(account, { email, emailKey: next })
  // Its link lies in the former mailbox.
  delete account.reset
}

/** Changes an account, and what depends on its address: the owner's record, and what waits until it is confirmed. */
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
 * By a client's address they are found, and go with her, when she is deleted. An invitation that is still open may be
 * somebody else's, whose address she has typed by mistake.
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

/** Changes the account with this address for whoever has read a mail there, unless it has just got another one. */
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
  /** Checks that the present address can give way to this one, and tells the present one. It changes nothing. */
  removeEmail: method('member', [emailAddress], async (context, email) => {
    await usableEmail(context, email)
    const account = await context.db.accounts.get(context.caller.accountId, ['email'])
    return account ? [{ address: account.email }] : []
  }),

  addEmailClient: method('client', [emailAddress, password], changeEmail, { fleeting: true }),
  addEmail: method('trainer', [emailAddress, password], changeEmail, { fleeting: true }),

  /**
   * Brings back a client who has signed up with a slip, or with somebody else's address. Whoever lost it to its owner
   * may have posed as her: he comes in by a mail to the new one, and no longer by the password that he had chosen. He
   * asks for it himself: after another slip it would let a stranger see what he has told of his health.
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

  /** Mails the link for the two methods below again. */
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
      // A slip of the pen may have sent the link to a stranger, and the account has an owner already.
      if (account.formerEmail && (caller.kind === 'visitor' || caller.accountId !== account._id)) {
        throw new Refusal('Inicia sesión en este dispositivo y abre otra vez el enlace.')
      }
      markConfirmed(account)
    })
    if (confirmed) await followPayerEmail(context, confirmed._id)
  }),

  /** Takes an address back from whoever has signed it up, or changed to it. */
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
 * Without a former address the account keeps what is in it and has none. Only the owner of a business goes on, and can
 * enter the right one; what trainers write about a client no longer reaches whoever has taken her place.
 */
function disown(account: Account): void {
  const { _id, formerEmail, roles } = account
  Object.assign(account, { email: formerEmail ?? '', emailKey: formerEmail ?? `sin email ${_id}` })
  if (formerEmail) markConfirmed(account)
  else if (!roles.includes('professional')) account.logins = []
  delete account.reset
}
