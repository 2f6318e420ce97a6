import { once } from 'node:events'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import type { FromServer } from '@/both/platform/protocol'
import { methods, publications } from '@/server/declarations'
import { DatabaseLost } from '@/server/platform/database/engines/database'
import { method } from '@/server/platform/declare'
import { TooOften } from '@/server/platform/limits/limits'
import { memberPassword, startTestServer, testMember, type TestPage, testPage, unique } from '../support'

/** The calls that have run, and the errors with which the next changes are refused. */
let done: string[] = []
let trouble: Error[] = []
const change = method('member', [z.string()], async ({ db, newId }, name) => {
  for (const error of trouble.splice(0, 1)) throw error
  await db.leads.insert({ _id: newId(), name, email: '', surname: '', professionalId: '', createdAt: '' })
  done.push(name)
  return name
})
const read = method('member', [], () => void done.push('read'), { fleeting: true })

const server = await startTestServer({ declarations: { methods: { ...methods, change, read }, publications } })
const laura = await testMember(server, 'professional', 'Laura')
const secondTab = testPage(server)
await secondTab.signIn(laura.email, memberPassword)
afterEach(() => void vi.restoreAllMocks())
afterAll(async () => {
  laura.close()
  secondTab.close()
  await server.close()
})

/** Sends a change that the device stores until it is answered. */
const send = (name: string, page: TestPage = laura, seed = unique('seedofachange')) =>
  page.connection.call('change', [name], seed, { accountId: laura.accountId, isLeft: false, sent() {} })

it.each<[string, Error, string[]]>([
  ['the database is away for a moment', new DatabaseLost(), ['read', 'add', 'correct', 'remove']],
  ['a limit is reached for a moment', new TooOften('Basta.', 500), ['read', 'add', 'correct', 'remove']],
  ['a limit is reached for an hour, which holds up none', new TooOften('', 3_600_000), ['correct', 'read', 'remove']],
  ['of a fault, which may last', new Error('Oh'), ['correct', 'read', 'remove', 'add']],
])('Later changes wait for a first one only if it is soon retried: refused because %s', async (_, error, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  done = []
  trouble = [error]
  // Handled from the start, since a change may be refused before `read` is answered.
  const changes = Promise.allSettled([send('add'), send('correct')])
  await laura.connection.call('read', [], unique('seedofaquestion'))
  await Promise.allSettled([changes, send('remove')])
  expect(done).toEqual(expected)
})

it('A change that two tabs send at the same moment is made once, and both get its answer', async () => {
  done = []
  const seed = unique('seedofachange')
  expect(await Promise.all([send('add', laura, seed), send('add', secondTab, seed)])).toEqual(['add', 'add'])
  expect(await server.services.db.leads.get(seed)).toMatchObject({ name: 'add' })
})

it('Pending calls of one person do not delay the next one who signs in on the same page', async () => {
  const marta = await testMember(server, 'professional', 'Marta')
  const page = testPage(server)
  await page.signIn(laura.email, memberPassword)
  trouble = Array.from({ length: 9 }, () => new TooOften('Basta.', 500))
  const left = send('add', page).catch((error: unknown) => error)
  await expect.poll(() => trouble.length).toBeLessThan(9)
  await page.signIn(marta.email, memberPassword)
  expect(await left).toMatchObject({ isPutBy: true })
  trouble = []
  expect(await page.connection.call('change', ['correct'], unique('seedofachange'))).toBe('correct')
  page.close()
  marta.close()
})

it('A subscription that is sent after two sign-ins is opened only for the second person', async () => {
  const marta = await testMember(server, 'professional', 'Marta')
  const socket = new WebSocket(`${server.address.replace(/^http/, 'ws')}/socket`)
  await once(socket, 'open')
  const given = new Promise((resolve) => socket.on('message', (frame: Buffer) => {
    const messages = JSON.parse(frame.toString()) as FromServer[]
    for (const message of messages) if (message[0] === 'ready') resolve(message[2][0]?.[1][0]?._id)
  }))
  const signIns = [laura, marta].map(({ email }, id) => ['call', id, 'login', [email, memberPassword]])
  for (const message of [...signIns, ['open', 2, 'account', []]]) socket.send(JSON.stringify(message))
  expect(await given).toBe(marta.accountId)
  socket.terminate()
  marta.close()
})
