import { Refusal } from '@/both/platform/caller'
import type { Account } from '@/server/platform/database/documents/types'
import type { Context } from '@/server/platform/declare'
import { tryPassword } from '../attempts'
import { emailKey, emailTaken } from './addresses'

/** The accounts of visitors who sign up by paying. */

/** The account with this address, if there is one. It is refused to whoever does not know its password. */
export async function provenAccount(context: Context, email: string, password: string): Promise<Account | undefined> {
  const known = await context.db.accounts.findOne({ emailKey: emailKey(email) })
  if (known && !(await tryPassword(context, known.emailKey, known, password))) throw new Refusal(emailTaken)
  return known
}

/** Keeps an account that is nobody's yet for one payment. Says no if another has been quicker. */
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
