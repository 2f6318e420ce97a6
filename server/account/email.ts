import { Refusal } from '@/both/caller'
import { now } from '@/collections/types'
import { emailAddress } from '@/server/platform/arguments'
import { Taken } from '@/server/platform/database/store'
import { type Context, type MemberContext, method } from '@/server/platform/declare'
import { emailKey, emailTaken, expectEmail } from './shared/addresses'
import { emailQuestions } from './shared/limits'

/** Changing the address with which one signs in. An account is never without one. */

type Changing = MemberContext & Pick<Context, 'connection'>

/** The address as it will be stored, if the caller may have it. */
async function usableEmail({ db, caller, limits, connection }: Changing, typed: string): Promise<string> {
  const email = expectEmail(typed)
  limits.count(emailQuestions(connection.address))
  const holder = await db.accounts.findOne({ emailKey: emailKey(email) }, ['emailKey'])
  if (holder && holder._id !== caller.accountId) throw new Refusal(emailTaken)
  return email
}

async function changeEmail(context: Changing, typed: string): Promise<void> {
  const { db, caller } = context
  const email = await usableEmail(context, typed)
  try {
    await db.accounts.update(caller.accountId, (account) => {
      Object.assign(account, { email, emailKey: emailKey(email) })
      // Its link lies in the former mailbox.
      delete account.reset
    })
  } catch (error) {
    throw error instanceof Taken ? new Refusal(emailTaken) : error
  }
  if (caller.kind === 'trainer') {
    await db.professionals.update(caller.trainerId, ({ personalData }) => void (personalData.email = email))
  } else {
    await db.clients.update(caller.clientId, (client) => {
      client.personalData.email = email
      client.updatedAt = now()
    })
  }
}

export const emailMethods = {
  /** Checks that the present address can give way to this one, and tells the present one. It changes nothing. */
  removeEmail: method('member', [emailAddress], async (context, email) => {
    await usableEmail(context, email)
    const account = await context.db.accounts.get(context.caller.accountId, ['email'])
    return account ? [{ address: account.email }] : []
  }),

  addEmailClient: method('client', [emailAddress], changeEmail),
  addEmail: method('trainer', [emailAddress], changeEmail),
}
