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

it('Only two passwords are hashed at the same time, however many people sign in', async () => {
  await Promise.all(['a', 'b', 'c', 'd'].flatMap((typed) => [hashPassword(typed), isPasswordOf(undefined, typed)]))
  expect(hashes.most).toBe(2)
})

it('An account with an unknown password lets nobody in, and the check does not fail', async () => {
  expect(await isPasswordOf(unknownPassword(), 'a')).toBe(false)
})

it('People who have typed wrong passwords wait behind everybody else', async () => {
  const order: string[] = []
  const typed = async (name: string, priority: Priority) => {
    await isPasswordOf(undefined, name, priority)
    order.push(name)
  }
  await Promise.all([
    ...Array.from({ length: 6 }, () => typed('guesser', 'last')),
    typed('owner', 'usual'),
  ])
  // Two hashes were already running when the owner came.
  expect(order.indexOf('owner')).toBe(2)
})
