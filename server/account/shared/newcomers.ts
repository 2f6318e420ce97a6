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

/** Returns a new account without a role. It is not stored yet. */
export async function newAccount(page: Joining['connection'], typed: string, password: string): Promise<Account> {
  if (!isPassword(password)) throw new Refusal(passwordRule)
  const email = expectEmail(typed)
  // `later`: people who sign in come first, however many addresses others sign up from.
  const hashed = await inTurn(page.address, 'later', (priority) => hashPassword(password, priority))
  return {
    _id: newId(), email, emailKey: emailKey(email), isUnconfirmed: true,
    password: hashed, roles: [], logins: [], createdAt: now(),
  }
}

/**
 * Returns the account that this page has just created, and that has no role yet. Only here does a page act for an
 * account that is not signed in.
 */
export async function newcomer({ db, connection }: Joining): Promise<Account> {
  const account = connection.signedUp && (await db.accounts.get(connection.signedUp._id))
  expectOpen(account, connection)
  return account
}

/** Refuses unless the sign-up is still open, and the password is the one with which it began. */
function expectOpen(account: Account | undefined, { signedUp }: Joining['connection']): asserts account {
  const isOpen = account && !account.roles.length && account.password === signedUp?.password
  if (!isOpen) throw new Refusal('Crea primero tu cuenta.', 'noAccountYet')
}

/** Gives an account its role, which ends the sign-up. */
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
