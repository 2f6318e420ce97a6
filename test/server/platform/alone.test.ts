import { once } from 'node:events'
import { afterAll, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import { methods, publications } from '@/server/declarations'
import { method } from '@/server/platform/declare'
import { startTestServer, testPage } from '../support'

/** What one person uses up is missing for nobody else. */

/** A third of it is for what is followed. */
const heap = vi.hoisted(() => 60e6)
vi.mock('node:v8', async (original) => ({
  ...await original<object>(), getHeapStatistics: () => ({ heap_size_limit: heap }),
}))

let passed = 0
const clock = performance.now.bind(performance)
performance.now = () => clock() + passed

const parsed = vi.fn<() => undefined>()
const own = {
  /** Takes so many milliseconds, by a clock that is put forward. */
  work: method('anyone', [z.number()], (_, milliseconds) => void (passed += milliseconds)),
  take: method('anyone', [z.custom((value) => parsed() || value === 'good')], () => 'taken'),
}
const server = await startTestServer(
  { declarations: { methods: { ...methods, ...own }, publications } }, { LIMIT_FACTOR: '1', TRUST_PROXY: '1' },
)
afterAll(() => server.close())

function pageFrom(ip: string) {
  const { connection, close } = testPage(server, { 'X-Forwarded-For': ip })
  return { call: (name: string, ...args: unknown[]) => connection.call(name, args), close }
}

it('Whoever has used up his share of the time waits, and others do not', async () => {
  const [greedy, other] = [pageFrom('203.0.113.1'), pageFrom('203.0.113.2')]
  await other.call('work', 0)
  await greedy.call('work', 10_500)
  const order: string[] = []
  const late = greedy.call('work', 0).then(() => order.push('greedy'))
  await other.call('work', 0).then(() => order.push('other'))
  await late
  expect(order).toEqual(['other', 'greedy'])
  for (const page of [greedy, other]) page.close()
})

it('Whoever sends much that is invalid is refused before it is looked at, and others are not', async () => {
  const [wrong, other] = [pageFrom('203.0.113.3'), pageFrom('203.0.113.4')]
  const refusals: string[] = []
  for (let count = 0; count < 50; count++) {
    await wrong.call('take', 'x'.repeat(60_000)).catch(({ message }: Error) => refusals.push(message))
  }
  expect(refusals[0]).toContain('no son válidos')
  expect(refusals.at(-1)).toContain('demasiados datos que no son válidos')
  expect(parsed.mock.calls.length).toBeLessThan(30)
  expect(await other.call('take', 'good')).toBe('taken')
  for (const page of [wrong, other]) page.close()
})

it('Of all that is followed, the heaviest page of the heaviest address has to come back anew', async () => {
  const open = async (ip: string, subscriptions: number) => {
    const address = `${server.address.replace(/^http/, 'ws')}/socket`
    const socket = new WebSocket(address, { headers: { 'X-Forwarded-For': ip } }).on('error', () => {})
    await once(socket, 'open')
    for (let id = 0; id < subscriptions; id++) socket.send(JSON.stringify(['open', id, 'account', []]))
    return socket
  }
  const honest = await open('203.0.113.6', 180)
  const crowd: WebSocket[] = []
  for (let count = 0; count < 8; count++) crowd.push(await open('203.0.113.5', 150))
  const left = () => crowd.filter(({ readyState }) => readyState === WebSocket.OPEN).length
  await expect.poll(left).toBeLessThan(8)
  expect([left() > 3, honest.readyState]).toEqual([true, WebSocket.OPEN])
  for (const socket of [honest, ...crowd]) socket.terminate()
})

it.runIf(process.env.TEST_DATABASE_URL)('No question of a page keeps the database server for ever', async () => {
  const { database } = server.services
  const longest = 'SHOW statement_timeout'
  const held = await database.hold()
  const answers = [await database.query(longest), await held.query(longest)]
  held.release()
  expect(answers).toEqual([[{ statement_timeout: '30s' }], [{ statement_timeout: '0' }]])
})
