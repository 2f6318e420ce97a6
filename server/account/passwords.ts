import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { expectNoTransaction } from '@/server/platform/database/openTransaction'
import { ofAll } from '@/server/platform/limits/concurrency'
import { type Priority, Semaphore } from '@/server/platform/semaphore'

const scrypted = promisify<string, Buffer, number, { N: number; r: number; p: number; maxmem: number }, Buffer>(scrypt)
/**
 * The cost of a hash: OWASP's minimum with 32 MB of memory, since the smallest server makes two at once. Only `p` can
 * be raised, because each hash is stored with its own.
 */
const cost = { N: 2 ** 15, r: 8, p: 3, maxmem: 64 * 1024 * 1024 }
const length = 32

const threads = new Semaphore(ofAll.hashes)

function derive(password: string, salt: Buffer, p: number, priority?: Priority): Promise<Buffer> {
  expectNoTransaction('hash')
  const typed = password.normalize('NFKC')
  return threads.run(async () => {
    const key = await scrypted(typed, salt, length, { ...cost, p })
    // Older hashes take nearly as long as new ones, so that a single try does not tell who has an account.
    if (p < cost.p) await scrypted(typed, salt, length, { ...cost, p: cost.p - p })
    return key
  }, priority)
}

/** Returns the stored form of a password: a salt, the hash that scrypt makes with it, and its `p`. */
export async function hashPassword(password: string, priority?: Priority): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, cost.p, priority)
  return `${salt.toString('base64')}.${key.toString('base64')}.${cost.p}`
}

/** Returns a stored value that no password matches. Only a mailed link for a new password then opens the account. */
export const unknownPassword = (): string => `.${randomBytes(length).toString('base64')}`

const nobody = hashPassword(randomBytes(16).toString('hex'))

/** Returns whether the password is right. Takes as long for a missing account, so that nobody learns who has one. */
export async function isPasswordOf(
  stored: string | undefined, password: string, priority?: Priority,
): Promise<boolean> {
  // Earlier versions stored no `p`, which was 1.
  const [salt = '', key = '', p = 1] = (stored ?? (await nobody)).split('.')
  const given = await derive(password, Buffer.from(salt, 'base64'), Number(p), priority)
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && stored !== undefined
}
