import { Refusal } from '@/both/caller'
import type { New } from '@/both/store'
import type { Role } from '@/collections/people'
import type { Professional } from '@/collections/professionals'
import type { Account } from '@/server/platform/database/documents'
import type { Context } from '@/server/platform/declare'

type Joining = Pick<Context, 'db' | 'connection'>

/**
 * The account that this page has just signed up and that is nobody yet. Only here does a page act for an account that
 * is not signed in.
 */
export async function newcomer({ db, connection }: Joining): Promise<Account> {
  const account = connection.signedUp ? await db.accounts.get(connection.signedUp) : undefined
  if (!account || account.roles.length) throw new Refusal('Crea primero tu cuenta.')
  return account
}

/** The role comes last: whoever has one has a record, and a sign-up that broke off before can be repeated. */
export async function giveRole({ db, connection }: Joining, account: Account, role: Role): Promise<void> {
  await db.accounts.update(account._id, (stored) => {
    stored.roles = [role]
  })
  connection.signedUp = undefined
}

export async function addTrainer(
  joining: Joining,
  account: Account,
  role: 'professional' | 'collaborator',
  record: New<Professional>,
): Promise<void> {
  const { professionals } = joining.db
  const leftover = await professionals.findOne({ userId: account._id })
  if (leftover) await professionals.remove(leftover._id)
  await professionals.insert(record)
  await giveRole(joining, account, role)
}
