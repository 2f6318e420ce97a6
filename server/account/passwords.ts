import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { expectNoTransaction } from '@/server/platform/database/openTransaction'
import { ofAll } from '@/server/platform/limits/concurrency'
import { type Priority, Semaphore } from '@/server/platform/semaphore'

const scrypted = promisify<string, Buffer, number, { N: number; r: number; p: number; maxmem: number }, Buffer>(scrypt)
const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 }
const length = 32

const threads = new Semaphore(ofAll.hashes)

function derive(password: string, salt: Buffer, priority?: Priority): Promise<Buffer> {
  expectNoTransaction('hash')
  return threads.run(() => scrypted(password.normalize('NFKC'), salt, length, cost), priority)
}

/** Returns the stored form of a password: a salt, and the hash that scrypt makes with it. */
export async function hashPassword(password: string, priority?: Priority): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, priority)
  return `${salt.toString('base64')}.${key.toString('base64')}`
}

/** Returns a stored value that no password matches. Only a mailed link for a new password then opens the account. */
export const unknownPassword = (): string => `.${randomBytes(length).toString('base64')}`

const nobody = hashPassword(randomBytes(16).toString('hex'))

/** Returns whether the password is right. Takes as long for a missing account, so that nobody learns who has one. */
export async function isPasswordOf(
  stored: string | undefined, password: string, priority?: Priority,
): Promise<boolean> {
  const [salt = '', key = ''] = (stored ?? (await nobody)).split('.')
  const given = await derive(password, Buffer.from(salt, 'base64'), priority)
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && stored !== undefined
}
