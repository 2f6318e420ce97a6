import { Refusal } from '@/both/platform/caller'
import { limit } from '../limits/limits'
import type { Services } from '../services'
import type { Mail } from './mail'

/** Who may get which mail, and how many. Whoever sends one has no say in it. */

/** E-mail addresses are stored as they were typed, and compared by their key. */
export const emailKey = (email: string) => email.trim().toLowerCase()

/**
 * Most mail services deliver what goes to `ana+x@…` to `ana@…`, which is one person with any number of addresses. Some
 * also pass over dots, and all over quotes. These count together, those with a + apart from the plain one.
 */
export const recipient = (email: string) =>
  emailKey(email).replace(/[".](?=.*@)/g, '').replace(/\+[^@]*(?=@)/, '+')

const reason = 'Esta dirección ha recibido muchos correos.'
const letters = limit('mails to a person', { most: 60, per: 'day', reason })
/** Counted apart, so that nobody can use up the mails by which owners come back to their accounts. */
const fixedLetters = limit('fixed letters to a person', { most: 15, per: 'day', reason })

const unconfirmed = 'Esta persona aún no ha confirmado su email, así que no recibe correos. En la app sí lo ve todo.'

/** Whether somebody has shown that he reads what goes there. */
export async function isConfirmed({ db }: Pick<Services, 'db'>, email: string): Promise<boolean> {
  const account = await db.accounts.findOne({ emailKey: emailKey(email) }, ['isUnconfirmed'])
  return !!account && !account.isUnconfirmed
}

/** Counts the mail, or refuses it. Gives the way to take it back when it could not be sent. */
export async function admitMail(
  services: Pick<Services, 'db' | 'limits'>, { to, isFixed }: Mail,
): Promise<() => void> {
  const { limits } = services
  const isOwn = await isConfirmed(services, to)
  if (!isOwn && !isFixed) throw new Refusal(unconfirmed)
  // An owner's address counts alone: elsewhere its dots may matter, and by other spellings nobody uses up his mails.
  const reader = isOwn ? `owner of ${emailKey(to)}` : recipient(to)
  return limits.count((isFixed ? fixedLetters : letters)(reader))
}
