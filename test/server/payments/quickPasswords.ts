import { createHash } from 'node:crypto'
import { outside } from '@/server/platform/outside'

/** Stands in for the hashes, which are slow on purpose, in files that sign up hundreds of buyers and sellers. */

export async function hashPassword(password: string): Promise<string> {
  outside('hash')
  return createHash('sha256').update(password).digest('base64')
}

export const isPasswordOf = async (stored: string | undefined, password: string) =>
  (await hashPassword(password)) === stored
