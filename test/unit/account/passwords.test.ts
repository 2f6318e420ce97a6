import { scrypt } from 'node:crypto'
import { expect, it, onTestFinished, vi } from 'vitest'
import { hashPassword, isPasswordOf, unknownPassword } from '@/server/account/passwords'
import type { Priority } from '@/server/platform/semaphore'

type Done = (error: null, key: Buffer) => void
type Scrypt = (password: string, salt: Buffer, length: number, cost: object, done: Done) => void

const hashes = vi.hoisted(() => ({ running: 0, most: 0 }))
vi.mock('node:crypto', async (original) => ({
  ...await original<object>(),
  scrypt: vi.fn<Scrypt>((_password, _salt, length, _cost, done) => {
    hashes.most = Math.max(hashes.most, ++hashes.running)
    setTimeout(() => {
      hashes.running--
      done(null, Buffer.alloc(length))
    }, 5)
  }),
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

it('A password that was hashed at a lower cost still opens its account, and takes as long to check', async () => {
  const { scrypt: real } = await vi.importActual<{ scrypt: typeof scrypt }>('node:crypto')
  const used = vi.mocked(scrypt).mockImplementation(real)
  onTestFinished(() => void used.mockReset())
  async function check(stored?: string) {
    used.mockClear()
    const isRight = await isPasswordOf(stored, 'contraseña')
    return { isRight, cost: used.mock.calls.reduce((sum, [, , , { N, p }]) => sum + N! * p!, 0) }
  }
  const { cost } = await check()
  expect(await check(await hashPassword('contraseña'))).toEqual({ isRight: true, cost })
  const early = 'YSBzYWx0IG9mIDE2IGJ5dA==.GBIQIolflPsCm8Zh8FMJz4EZsc1kW8lZoOzlB8/Qk00='
  expect(await check(early)).toEqual({ isRight: true, cost })
})
