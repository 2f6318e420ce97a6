import { expect, it, vi } from 'vitest'
import { hashPassword, isPasswordOf, unknownPassword } from '@/server/account/passwords'
import type { Priority } from '@/server/platform/semaphore'

const hashes = vi.hoisted(() => ({ running: 0, most: 0 }))
vi.mock('node:crypto', async (original) => ({
  ...await original<object>(),
  scrypt(_password: string, _salt: Buffer, length: number, _cost: object, done: (error: null, key: Buffer) => void) {
    hashes.most = Math.max(hashes.most, ++hashes.running)
    setTimeout(() => {
      hashes.running--
      done(null, Buffer.alloc(length))
    }, 5)
  },
}))

it('runs two hashes at once, however many are asked for', async () => {
  await Promise.all(['a', 'b', 'c', 'd'].flatMap((typed) => [hashPassword(typed), isPasswordOf(undefined, typed)]))
  expect(hashes.most).toBe(2)
})

it('lets nobody in where no password counts any more, and does not break', async () => {
  expect(await isPasswordOf(unknownPassword(), 'a')).toBe(false)
})

it('lets those who have been wrong wait behind everybody else', async () => {
  const order: string[] = []
  const typed = async (name: string, priority: Priority) => {
    await isPasswordOf(undefined, name, priority)
    order.push(name)
  }
  await Promise.all([
    ...Array.from({ length: 6 }, () => typed('guesser', 'last')),
    typed('owner', 'usual'),
  ])
  // Two were being hashed already when he came.
  expect(order.indexOf('owner')).toBe(2)
})
