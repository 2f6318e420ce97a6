import { Refusal } from '@/both/platform/caller'
import { limit } from '../limits/limits'
import type { Services } from '../services'
import type { Mail } from './mail'

/** Decides which mails an address may get, and how many, no matter who sends them. */

/** Returns the key by which email addresses are compared. They are stored as they were typed. */
export const emailKey = (email: string) => email.trim().toLowerCase()

/**
 * Returns the key by which mails to a person are counted. Most mail services deliver `ana+x@…` to `ana@…`, so one
 * person has any number of addresses. Some also ignore dots, and all ignore quotes. These variants count as one, but
 * those with a `+` are counted separately from the plain address.
 */
export const recipient = (email: string) =>
  emailKey(email).replace(/[".](?=.*@)/g, '').replace(/\+[^@]*(?=@)/, '+')

const reason = 'Esta dirección ha recibido muchos correos.'
const letters = limit('mails to a person', { most: 60, per: 'day', reason })
/** Counted separately, so that nobody can use up the mails with which people recover their accounts. */
const fixedLetters = limit('fixed letters to a person', { most: 15, per: 'day', reason })

const unconfirmed = 'Esta persona aún no ha confirmado su email, así que no recibe correos. En la app sí lo ve todo.'

/** True if the address has an account, whose owner has confirmed it. */
export async function isConfirmed({ db }: Pick<Services, 'db'>, email: string): Promise<boolean> {
  const account = await db.accounts.findOne({ emailKey: emailKey(email) }, ['isUnconfirmed'])
  return !!account && !account.isUnconfirmed
}

/** Counts a mail, or throws a refusal. Returns a function that takes it back if the mail could not be sent. */
export async function admitMail(
  services: Pick<Services, 'db' | 'limits'>, { to, isFixed }: Mail,
): Promise<() => void> {
  const { limits } = services
  const isOwn = await isConfirmed(services, to)
  if (!isOwn && !isFixed) throw new Refusal(unconfirmed)
  // A confirmed address is counted exactly: dots may matter there, and mails to similar ones must not use up its limit.
  const reader = isOwn ? `owner of ${emailKey(to)}` : recipient(to)
  return limits.count((isFixed ? fixedLetters : letters)(reader))
}
