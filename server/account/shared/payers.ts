import { Refusal } from '@/both/platform/caller'
import type { Account } from '@/server/platform/database/documents/types'
import type { Context } from '@/server/platform/declare'
import { tryPassword } from '../attempts'
import { emailKey, emailTaken } from './addresses'

/** The accounts of visitors who sign up by paying. */

/** Returns the account with this address, if there is one. Refuses a wrong password. */
export async function provenAccount(context: Context, email: string, password: string): Promise<Account | undefined> {
  const known = await context.db.accounts.findOne({ emailKey: emailKey(email) })
  if (known && !(await tryPassword(context, known.emailKey, known, password))) throw new Refusal(emailTaken)
  return known
}

/** Reserves an account without a role for one payment. Returns false if another payment has reserved it already. */
export async function holdAccount({ db }: Pick<Context, 'db'>, account: Account, isNew: boolean): Promise<boolean> {
  if (isNew) await db.accounts.insertMissing([account])
  let isFree = false
  await db.accounts.update(account._id, (stored) => {
    if (stored.roles.length || stored.password !== account.password) throw new Refusal(emailTaken)
    isFree = !stored.isPaying
    stored.isPaying = true
  })
  return isFree
}
