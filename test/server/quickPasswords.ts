import { createHash } from 'node:crypto'
import { expectNoTransaction } from '@/server/platform/database/openTransaction'

/** Stands in for the hashes, which are slow on purpose, in files that sign up hundreds of buyers and sellers. */

export async function hashPassword(password: string): Promise<string> {
  expectNoTransaction('hash')
  return createHash('sha256').update(password).digest('base64')
}

export const isPasswordOf = async (stored: string | undefined, password: string) =>
  (await hashPassword(password)) === stored
