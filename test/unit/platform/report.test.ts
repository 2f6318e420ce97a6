import { expect, it } from 'vitest'
import { messageOf } from '@/server/platform/report'

it.each([
  ['an address', () => new URL('smtp://ana:se#creto@mail.example')],
  ['what it failed on', () => { throw Object.assign(new Error('Bad row'), { code: '23514', detail: '(secreto)' }) }],
  ['a cause', () => { throw new Error('fetch failed', { cause: Object.assign(new Error('No'), { key: 'secreto' }) }) }],
])('The log shows an error without the secret that it contains in %s', (_, fail) => {
  try {
    fail()
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    expect(messageOf(error)).toContain(message)
    expect(messageOf(error)).toContain(code ?? 'No')
    expect(messageOf(error)).not.toMatch(/creto/)
  }
  expect.assertions(3)
})
