import { createHash } from 'node:crypto'
import { vi } from 'vitest'

/** Replaces the password hashes, which are slow on purpose: the tests sign in thousands of people. */
vi.mock('@/server/account/passwords', async () => {
  const { expectNoTransaction } = await import('@/server/platform/database/openTransaction')

  async function hashPassword(password: string): Promise<string> {
    expectNoTransaction('hash')
    return createHash('sha256').update(password).digest('base64')
  }

  const isPasswordOf = vi.fn<(stored: string | undefined, password: string) => Promise<boolean>>(
    async (stored, password) => (await hashPassword(password)) === stored,
  )
  return { hashPassword, isPasswordOf, unknownPassword: () => '' }
})
