import { expect, it, vi } from 'vitest'
import type { Login } from '@/client/platform/connection/serverConnection'
import { memberPassword } from '../support'
import { testTeam } from '../team'

const { server, client, owner } = await testTeam()

const ask = (path: string, headers: HeadersInit, body?: string) =>
  fetch(`${server.address}/api/login/${path}`, { method: 'POST', headers, body })

const keep = ({ accountId, token }: Login, headers = {}) => ask('keep', headers, `${accountId}.${token}`)

/** Returns the cookies that a browser keeps after this answer. */
const cookiesOf = (answer: Response) =>
  answer.headers.getSetCookie().filter((cookie) => !cookie.includes('Max-Age=0')).map((cookie) => cookie.split(';')[0]!)

const find = async (cookies: string[], headers = {}) => {
  const answer = await ask('find', { Cookie: cookies.join('; '), ...headers })
  return answer.ok ? answer.json() as Promise<Login | null> : answer.status
}

it('A login is restored from both of its cookies together, until it ends', async () => {
  const login = await client.signIn(client.email, memberPassword)
  const kept = await keep(login)
  expect(kept.headers.getSetCookie()).toEqual([
    expect.stringMatching(/^login=.*; Path=\/api\/login; HttpOnly; Max-Age=\d{8}; SameSite=Strict$/),
    expect.stringMatching(/^login-half=.*; Path=\/; Max-Age=\d{8}; SameSite=Strict$/),
  ])
  const cookies = cookiesOf(kept)
  expect(await find(['files=x', ...cookies])).toEqual(login)
  for (const cookie of cookies) {
    expect(cookie).not.toContain(login.token)
    expect(await find([cookie])).toBeNull()
  }

  await client.call('logout')
  expect(await find(cookies)).toBeNull()
  expect(cookiesOf(await keep(login))).toEqual([])
})

it('A page of another site can neither get a login from the cookies nor store one', async () => {
  const login = await owner.signIn(owner.email, memberPassword)
  const cookies = cookiesOf(await keep(login, { Origin: server.address }))
  const foreign = { Origin: 'https://elsewhere.example' }
  expect([await find(cookies, foreign), (await keep(login, foreign)).status]).toEqual([403, 403])
  expect(await find(cookies, { Origin: server.address })).toEqual(login)
})

it('If somebody sends a huge text instead of a login, the server reads only its beginning', async () => {
  const reading = vi.spyOn(Buffer.prototype, 'toString')
  await ask('keep', {}, 'x'.repeat(1024 * 1024))
  const lengths = reading.mock.results.map(({ value }) => String(value).length)
  reading.mockRestore()
  expect(Math.max(...lengths)).toBeLessThan(1000)
})
