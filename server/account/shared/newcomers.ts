import { paymentUnderWay } from '@/both/payments/texts'
import { Refusal } from '@/both/platform/caller'
import type { New } from '@/both/platform/store'
import { isPassword, passwordRule } from '@/both/rules'
import type { Role } from '@/collections/people'
import type { Professional } from '@/collections/professionals'
import { now } from '@/collections/types'
import type { Account } from '@/server/platform/database/documents/types'
import { newId } from '@/server/platform/database/store'
import type { Context } from '@/server/platform/declare'
import { hashPassword } from '../passwords'
import { inTurn } from '../turns'
import { emailKey, expectEmail } from './addresses'

type Joining = Pick<Context, 'db' | 'connection'>

/** An account that is nobody's yet, and not stored either. */
export async function newAccount(page: Joining['connection'], typed: string, password: string): Promise<Account> {
  if (!isPassword(password)) throw new Refusal(passwordRule)
  const email = expectEmail(typed)
  // However many sign up, from however many addresses, whoever signs in comes before them.
  const hashed = await inTurn(page.address, 'later', (priority) => hashPassword(password, priority))
  return {
    _id: newId(), email, emailKey: emailKey(email), isUnconfirmed: true,
    password: hashed, roles: [], logins: [], createdAt: now(),
  }
}

/**
 * The account that this page has just signed up and that is nobody yet. Only here does a page act for an account that
 * is not signed in.
 */
export async function newcomer({ db, connection }: Joining): Promise<Account> {
  const account = connection.signedUp && (await db.accounts.get(connection.signedUp._id))
  expectOpen(account, connection)
  return account
}

/** A sign-up ends with the password that began it. */
function expectOpen(account: Account | undefined, { signedUp }: Joining['connection']): asserts account {
  const isOpen = account && !account.roles.length && account.password === signedUp?.password
  if (!isOpen) throw new Refusal('Crea primero tu cuenta.', 'noAccountYet')
}

/** Ends the sign-up: an account with a role is no newcomer. */
export async function giveRole({ db, connection }: Joining, account: Account, role: Role): Promise<void> {
  await db.accounts.update(account._id, (stored) => {
    expectOpen(stored, connection)
    if (stored.isPaying) throw new Refusal(paymentUnderWay)
    stored.roles = [role]
  })
}

export async function addTrainer(
  joining: Joining,
  account: Account,
  role: 'professional' | 'collaborator',
  record: New<Professional>,
): Promise<void> {
  await giveRole(joining, account, role)
  await joining.db.professionals.insert(record)
}
