import { Refusal } from '@/both/platform/caller'
import type { Account } from '@/server/platform/database/documents/types'
import type { Context } from '@/server/platform/declare'
import { KeyedLock } from '@/server/platform/keyedLock'
import { limit } from '@/server/platform/limits/limits'
import { hashToken } from '@/server/platform/tokens'
import { isPasswordOf } from './passwords'
import { inTurn } from './turns'

/**
 * Slows down whoever guesses passwords, and nobody else. A device that has been signed in to the account before is
 * counted by itself: neither strangers who guess nor others behind its IP address can lock its owner out.
 */

const reason = 'Demasiados intentos.'
const inAMinute = limit('passwords of an account in a minute', { most: 5, per: 'minute', reason })
const inADay = limit('passwords of an account in a day', { most: 30, per: 'day', reason })
/** The link for a new password makes a known device of the one that opens it. */
const byStrangers = limit('passwords of an account from new devices', {
  most: 100, per: 'hour',
  reason: 'Demasiados intentos en esta cuenta. Si pides una contraseña nueva, con el enlace del email entras ya.',
})
/** A third of a gym may have forgotten theirs on the day when all of them sign in. */
const onAnyAccount = limit('passwords', { most: 300, per: 'hour', reason })

/** The tries of one address wait for each other: many at once neither pass the limits nor hold up other people. */
const lock = new KeyedLock()
/** A closure beside the call would keep all of that in memory until its turn. */
const pass = (end: () => void) => end()

export type Trying = Pick<Context, 'limits' | 'connection'>
type Tried = Pick<Account, 'password' | 'logins' | 'devices'>

/** The device, if it has been signed in to the account: by its login, or by the mark that its page keeps. */
function knownDevice({ connection }: Trying, account: Tried | undefined, mark: string | undefined) {
  const { login } = connection.identity
  if (account?.logins.some(({ hash }) => hash === login)) return login
  const device = mark && hashToken(mark)
  return account?.devices?.find((known) => known === device)
}

const onAccount = (emailKey: string, place: string) => [inAMinute, inADay].map((tries) => tries(`${emailKey} ${place}`))

/** Whether the password is the stored one. Only wrong ones count. */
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
  // Nobody hears the answer, and the others wait.
  if (!end) {
    void turn.then(pass)
    return false
  }
  try {
    limits.check(...failure)
    // However many addresses guess, known devices come before them.
    const deserved = device ? 'first' : limits.isUsed(all) ? 'last' : 'usual'
    const isRight = await inTurn(address, deserved, (priority) => isPasswordOf(account?.password, password, priority))
    if (isRight) limits.forget(...own)
    else limits.count(...failure)
    return isRight
  } finally {
    end()
  }
}

/** The caller's account, for what takes more than an open page. */
export async function expectPassword(
  context: Trying & Pick<Context, 'db'> & { caller: { accountId: string } }, password: string,
): Promise<Account> {
  const account = await context.db.accounts.get(context.caller.accountId)
  const isRight = account && (await tryPassword(context, account.emailKey, account, password))
  if (!isRight) throw wrongPassword()
  return account
}

export const wrongPassword = () => new Refusal('La contraseña actual no es correcta')

/** Whoever has shown by a mail that the account is his starts afresh. */
export const forgive = ({ limits, connection }: Trying, emailKey: string) =>
  limits.forget(...onAccount(emailKey, connection.address))
