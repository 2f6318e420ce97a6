import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { outside } from '@/server/platform/outside'

const scrypted = promisify<string, Buffer, number, { N: number; r: number; p: number; maxmem: number }, Buffer>(scrypt)
const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 }
const length = 32

/** Node.js has four threads for hashes, files and compression together: hashes get two lanes, and take them in turn. */
const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()]

function derive(password: string, salt: Buffer): Promise<Buffer> {
  outside('hash')
  const key = Promise.resolve(lanes.shift()).then(() => scrypted(password.normalize('NFKC'), salt, length, cost))
  lanes.push(key.catch(() => {}))
  return key
}

/** The stored form of a password: its salt and what scrypt makes of both. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt)
  return `${salt.toString('base64')}.${key.toString('base64')}`
}

const nobody = hashPassword(randomBytes(16).toString('hex'))

/** Takes as long for an account that does not exist, so that nobody learns who has one. */
export async function isPasswordOf(stored: string | undefined, password: string): Promise<boolean> {
  const [salt = '', key = ''] = (stored ?? (await nobody)).split('.')
  const given = await derive(password, Buffer.from(salt, 'base64'))
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && stored !== undefined
}
