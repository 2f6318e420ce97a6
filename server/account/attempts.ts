import { Refusal } from '@/both/platform/caller'
import type { Account } from '@/server/platform/database/documents/types'
import type { Context } from '@/server/platform/declare'
import { KeyedLock } from '@/server/platform/keyedLock'
import { limit } from '@/server/platform/limits/limits'
import { hashToken } from '@/server/platform/tokens'
import { isPasswordOf } from './passwords'
import { inTurn } from './turns'

/**
 * Limits wrong passwords, so that nobody can guess one. A device that was signed in to the account before is counted
 * separately: neither strangers who guess nor others behind its IP address can lock the owner out.
 */

const reason = 'Demasiados intentos.'
const inAMinute = limit('passwords of an account in a minute', { most: 5, per: 'minute', reason })
const inADay = limit('passwords of an account in a day', { most: 30, per: 'day', reason })
/** For devices that are new to the account. The link for a new password makes the device that opens it a known one. */
const byStrangers = limit('passwords of an account from new devices', {
  most: 100, per: 'hour',
  reason: 'Demasiados intentos en esta cuenta. Si pides una contraseña nueva, con el enlace del email entras ya.',
})
/** For all accounts, by IP address. When a whole gym signs in on one day, a third may have forgotten the password. */
const onAnyAccount = limit('passwords', { most: 300, per: 'hour', reason })

/** Makes the tries from one place wait for each other: many at once could pass the limits, and delay other people. */
const lock = new KeyedLock()
/** Stands outside `tryPassword`: a closure in there would keep all its variables in memory until the turn comes. */
const pass = (end: () => void) => end()

export type Trying = Pick<Context, 'limits' | 'connection'>
type Tried = Pick<Account, 'password' | 'logins' | 'devices'>

/** Returns the device if it was signed in to the account before, by its login or by the mark that its page stores. */
function knownDevice({ connection }: Trying, account: Tried | undefined, mark: string | undefined) {
  const { login } = connection.identity
  if (account?.logins.some(({ hash }) => hash === login)) return login
  const device = mark && hashToken(mark)
  return account?.devices?.find((known) => known === device)
}

const onAccount = (emailKey: string, place: string) => [inAMinute, inADay].map((tries) => tries(`${emailKey} ${place}`))

/** Returns whether the password is right. Only wrong ones count towards the limits. */
export async function tryPassword(
  context: Trying,
  emailKey: string,
  account: Tried | undefined,
  password: string,
  mark?: string,
): Promise<boolean> {
  const { limits, connection } = context
  const { address } = connection
  const device = knownDevice(context, account, mark)
  const place = device ?? address
  const own = onAccount(emailKey, place)
  const all = onAnyAccount(address)
  const failure = device ? own : [...own, byStrangers(emailKey), all]
  const turn = lock.acquire([place])
  const end = await Promise.race([turn, connection.gone])
  // The connection is closed, so nobody receives the answer, and others are waiting.
  if (!end) {
    void turn.then(pass)
    return false
  }
  try {
    limits.check(...failure)
    // Known devices come first, however many addresses are guessing.
    const deserved = device ? 'first' : limits.isUsed(all) ? 'last' : 'usual'
    const isRight = await inTurn(address, deserved, (priority) => isPasswordOf(account?.password, password, priority))
    if (isRight) limits.forget(...own)
    else limits.count(...failure)
    return isRight
  } finally {
    end()
  }
}

/** Refuses a wrong password, and returns the caller's account. For actions that an open page alone must not allow. */
export async function expectPassword(
  context: Trying & Pick<Context, 'db'> & { caller: { accountId: string } }, password: string,
): Promise<Account> {
  const account = await context.db.accounts.get(context.caller.accountId)
  const isRight = account && (await tryPassword(context, account.emailKey, account, password))
  if (!isRight) throw wrongPassword()
  return account
}

export const wrongPassword = () => new Refusal('La contraseña actual no es correcta')

/** Forgets the wrong passwords, once somebody has shown by a mail that the account is theirs. */
export const forgive = ({ limits, connection }: Trying, emailKey: string) =>
  limits.forget(...onAccount(emailKey, connection.address))
