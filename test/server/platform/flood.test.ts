import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { z } from 'zod'
import { methods, publications } from '@/server/declarations'
import { ConnectedPages } from '@/server/platform/connection/connectedPages'
import { Sender } from '@/server/platform/connection/wire'
import { newId } from '@/server/platform/database/store'
import { method, publication } from '@/server/platform/declare'
import type { Requester } from '@/server/platform/limits/work'
import { query } from '@/server/platform/live/liveQuery'
import { memberPassword, startTestServer, testMember, testPage } from '../support'

/** Set while a call of `slow` is running. */
let release: (() => void) | undefined
/** Waits for a call of `slow`, which begins late on a busy machine. */
const slowBegins = () => expect.poll(() => release).toBeDefined()
function endSlow(): void {
  release!()
  release = undefined
}
const taken: number[] = []
const own = {
  slow: method('anyone', [], () => new Promise<void>((resolve) => (release = resolve)), { long: true }),
  take: method('anyone', [z.string()], (_, text) => taken.push(text.length) && text.length, { long: true }),
  takeLittle: method('anyone', [z.string()], () => {}),
  takeMany: method('anyone', [z.array(z.unknown())], (_, list) => list.length, { long: true }),
}
const lead = publication('anyone', [z.string()], (_, _id) => [query('leads', { _id })])
const guests = publication('anyone', [z.string()], (_, professionalId) => [query('guests', { professionalId })])
const decided = publication('anyone', [z.string()], async ({ follow }, professionalId) => {
  await follow(query('guests', { professionalId }))
  return []
})
const declarations = { methods: { ...methods, ...own }, publications: { ...publications, lead, guests, decided } }
const server = await startTestServer({ declarations })
const [member, visitor] = [await testMember(server, 'professional', 'Laura'), testPage(server)]
afterAll(async () => {
  member.close()
  visitor.close()
  await server.close()
})

afterEach(() => void vi.restoreAllMocks())

async function connected({ address }: { address: string }, headers = {}, protocols: string[] = []) {
  const options = { headers, perMessageDeflate: false }
  const socket = new WebSocket(`${address.replace(/^http/, 'ws')}/socket`, protocols, options)
  await once(socket, 'open')
  return socket
}

const send = ({ connection }: typeof visitor, bytes: number) => connection.call('take', ['x'.repeat(bytes)])

it('Long messages are accepted only from people who are signed in, and only up to a maximum length', async () => {
  expect(await send(visitor, 60_000)).toBe(60_000)
  await expect(send(visitor, 70_000)).rejects.toThrow('demasiado grande')
  expect(await send(member, 7_000_000)).toBe(7_000_000)
  await expect(send(member, 9_000_000)).rejects.toThrow('demasiado grande')
  await expect(member.connection.call('takeLittle', ['x'.repeat(300_000)])).rejects.toThrow('demasiado grande')
})

it('A page sends its calls only once it is signed in, even after a lost connection', async () => {
  const page = testPage(server)
  const [, first] = await Promise.all([page.signIn(member.email, memberPassword), send(page, 100_000)])
  const socket = page.sockets().at(-1)!
  socket.terminate()
  await once(socket, 'close')
  expect([first, await send(page, 100_000)]).toEqual([100_000, 100_000])
  page.close()
})

it.each([
  ['a visitor', visitor, 60_000, 17],
  ['a visitor, where each message weighs something by itself,', visitor, 9000, 104],
  ['a member', member, 7_000_000, 2],
])('Only so many bytes of %s can wait behind a slow call', async (_, page, bytes, fitting) => {
  const slow = page.connection.call('slow', [])
  const waiting = Array.from({ length: fitting }, () => send(page, bytes))
  await expect(send(page, bytes)).rejects.toThrow('Demasiadas peticiones')
  await slowBegins()
  endSlow()
  await Promise.all([slow, ...waiting])
  expect(await send(page, bytes)).toBe(bytes)
})

it('A call is parsed only when its turn has come, and not at all if it has too many values', async () => {
  const parsed = vi.spyOn(JSON, 'parse')
  const longOnes = () => parsed.mock.calls.filter(([text]) => text.length > 1_000_000).length
  const takeMany = (count: number) => member.connection.call('takeMany', [Array<string>(count).fill('"[[')])
  const slow = member.connection.call('slow', [])
  const [many, tooMany] = [takeMany(300_000), takeMany(500_000)]
  const socket = member.sockets().at(-1)!
  socket.send('["ping"]')
  await once(socket, 'message')
  await slowBegins()
  expect(longOnes()).toBe(0)
  endSlow()
  await expect(tooMany).rejects.toThrow('No podemos aceptarlo')
  expect([await slow, await many, longOnes()]).toEqual([undefined, 300_000, 1])
})

it('A visitor who does not read his messages is disconnected', async () => {
  const record = { name: '', email: 'x'.repeat(1_000_000), surname: '', professionalId: '', createdAt: '' }
  const { _id } = await server.services.db.leads.insert(record)
  const ended = vi.spyOn(WebSocket.prototype, 'terminate')
  const socket = await connected(server)
  socket.pause()
  for (let id = 0; id < 40; id++) socket.send(JSON.stringify(['open', id, 'lead', [_id]]))
  await expect.poll(() => ended.mock.calls.length).toBe(1)
  socket.terminate()
})

it('If an address has 1000 pages, a new one replaces that of a visitor, or of somebody with many', async () => {
  const strict = await startTestServer({}, { LIMIT_FACTOR: '1', TRUST_PROXY: '1' })
  const added = vi.spyOn(ConnectedPages.prototype, 'add')
  const sockets: WebSocket[] = []
  const connect = async (address = '203.0.113.7') =>
    void sockets.push(await connected(strict, { 'X-Forwarded-For': address }))
  const signIn = (accountOf: (place: number) => string) =>
    added.mock.results.forEach(({ value }, place) => ((value as Requester).account = accountOf(place)))
  const ended = () => sockets.flatMap(({ readyState }, place) => (readyState === WebSocket.OPEN ? [] : [place]))
  for (let count = 0; count < 1000; count += 50) await Promise.all(Array.from({ length: 50 }, () => connect()))
  ;(added.mock.results[0]!.value as Requester).account = 'honest'
  await connect()
  await expect.poll(ended).toEqual([1])
  signIn((place) => `account${place}`)
  await expect(connect()).rejects.toThrow('429')
  await connect('203.0.113.8')
  signIn((place) => (place >= 100 && place < 200 ? 'greedy' : `account${place}`))
  await connect()
  await expect.poll(ended).toEqual([1, 100])
  for (const socket of sockets) socket.terminate()
  await strict.close()
})

it('Only 20 subscriptions of one address are opened at a time, and other addresses do not wait for them', async () => {
  const begun: string[] = []
  let open = () => {}
  const isOpen = new Promise<void>((resolve) => (open = resolve))
  const waiting = publication('anyone', [z.string()], async (_, who) => {
    begun.push(who)
    await isOpen
    return []
  })
  const declarations = { methods, publications: { ...publications, waiting } }
  const proxied = await startTestServer({ declarations }, { TRUST_PROXY: '1' })
  const flood = async (who: string, address: string) => {
    const socket = await connected(proxied, { 'X-Forwarded-For': address })
    for (let id = 0; id < 15; id++) socket.send(JSON.stringify(['open', id, 'waiting', [who]]))
    return socket
  }
  const sockets = [await flood('crowd', '203.0.113.7'), await flood('crowd', '203.0.113.7')]
  sockets.push(await flood('neighbour', '203.0.113.8'))
  const count = (who: string) => begun.filter((each) => each === who).length
  await expect.poll(() => count('neighbour')).toBe(15)
  expect(count('crowd')).toBe(20)
  open()
  await expect.poll(() => count('crowd')).toBe(30)
  for (const socket of sockets) socket.terminate()
  await proxied.close()
})

it('A page whose login has ended gets no more changes, even if many others at its address are waiting', async () => {
  const waiting = publication('anyone', [], () => new Promise<never>(() => {}))
  const crowded = await startTestServer({ declarations: { methods, publications: { ...publications, waiting } } })
  const { db } = crowded.services
  const [marta, thief] = [await testMember(crowded, 'professional', 'Marta'), testPage(crowded)]
  const { accountId } = await thief.signIn(marta.email, memberPassword)
  await thief.subscribe('professionalProfile', accountId)
  const socket = await connected(crowded)
  for (let id = 0; id < 20; id++) socket.send(JSON.stringify(['open', id, 'waiting', []]))
  await pause(100)
  await db.accounts.update(accountId, (account) => void (account.logins = []))
  await db.professionals.update(marta.id, ({ personalData }) => void (personalData.name = 'Secreta'))
  await pause(300)
  expect(thief.cache.collection('professionals').find().map(({ personalData }) => personalData.name)).not
    .toContain('Secreta')
  for (const page of [marta, thief]) page.close()
  socket.terminate()
  await crowded.close()
})

it('Messages are read in turns, one of each page, however many come at once', async () => {
  const socket = await connected(server)
  let answered = 0
  socket.on('message', (data: Buffer) => (answered += data.toString().split('pong').length - 1))
  for (let count = 0; count < 20_000; count++) socket.send('["ping"]')
  await send(visitor, 1)
  expect(answered).toBeLessThan(1000)
  socket.terminate()
})

it('Messages to others are compressed before most of those to somebody with many pages', async () => {
  const proxied = await startTestServer({ declarations }, { TRUST_PROXY: '1' })
  const letter = { name: randomBytes(750_000).toString('base64'), surname: '', email: '', createdAt: '' }
  const { _id } = await proxied.services.db.leads.insert({ ...letter, professionalId: '' })
  const from = (address: string) => connected(proxied, { 'X-Forwarded-For': address }, ['deflate'])
  const greedy = await Promise.all(Array.from({ length: 30 }, () => from('203.0.113.7')))
  const honest = await from('203.0.113.8')
  let given = 0
  for (const socket of greedy) {
    socket.once('message', () => given++)
    socket.send(JSON.stringify(['open', 1, 'lead', [_id]]))
  }
  await expect.poll(() => given).toBeGreaterThan(0)
  honest.send(JSON.stringify(['open', 1, 'lead', [_id]]))
  await once(honest, 'message')
  expect(given).toBeLessThan(10)
  for (const socket of [honest, ...greedy]) socket.terminate()
  await proxied.close()
})

it('Calls of a page that has disconnected are not started', async () => {
  const socket = await connected(server)
  taken.length = 0
  socket.send('["call",1,"slow",[]]')
  socket.send('["call",2,"take",["left behind"]]')
  socket.send('["ping"]')
  await once(socket, 'message')
  await slowBegins()
  socket.close()
  await once(socket, 'close')
  endSlow()
  await send(visitor, 1)
  expect(taken).toEqual([1])
})

it('Waiting calls of a page that has disconnected need no more memory', async () => {
  setFlagsFromString('--expose_gc')
  const collect = runInNewContext('gc') as () => void
  const inMemory = () => {
    collect()
    return process.memoryUsage().heapUsed
  }
  const socket = await connected(server)
  socket.send(JSON.stringify(['call', 1, 'login', [member.email, memberPassword]]))
  await once(socket, 'message')
  const before = inMemory()
  // The first call is running, and does not read its argument.
  for (const [id, name] of [[2, 'slow'], [3, 'take']]) {
    socket.send(`["call",${id},"${name}",["${'x'.repeat(7_000_000)}"]]`)
  }
  socket.send('["ping"]')
  await once(socket, 'message')
  await slowBegins()
  socket.terminate()
  await expect.poll(() => inMemory() - before).toBeLessThan(3_000_000)
  endSlow()
})

it('Pages with endless messages are disconnected in time, first those of the address that sends most', async () => {
  const proxied = await startTestServer({}, { TRUST_PROXY: '1' })
  const from = (address: string) => connected(proxied, { 'X-Forwarded-For': address })
  const honest = await from('203.0.113.8')
  const flooding = await Promise.all(Array.from({ length: 45 }, () => from('203.0.113.7')))
  for (const socket of [honest, ...flooding]) socket.on('error', () => {}).send('x'.repeat(7_000_000), { fin: false })
  const open = () => flooding.filter(({ readyState }) => readyState === WebSocket.OPEN).length
  await expect.poll(open).toBeLessThan(40)
  expect([open() > 25, honest.readyState]).toEqual([true, WebSocket.OPEN])
  for (const socket of [honest, ...flooding]) socket.terminate()
  await proxied.close()
})

async function longGuests(): Promise<{ professionalId: string; ids: string[] }> {
  const professionalId = newId()
  const guest = { type: 'client', email: '', name: '', surname: 'x'.repeat(1024 * 1024), professionalId } as never
  const ids: string[] = []
  for (let count = 0; count < 20; count++) ids.push((await server.services.db.guests.insert(guest))._id)
  return { professionalId, ids }
}
const opened = (name: string, professionalId: string) =>
  new Promise<void>((ready) => void member.connection.open(name, [professionalId], ready))

it('A very long list is sent in several messages, and no change is lost meanwhile', async () => {
  const { professionalId, ids } = await longGuests()
  const sending = vi.spyOn(Sender.prototype, 'send')
  await opened('guests', professionalId)
  await server.services.db.guests.updateEach(ids, (stored) => void (stored.name = 'EVA'))
  const names = () => ids.map((id) => member.cache.collection('guests').get(id)?.name)
  await expect.poll(names).toEqual(ids.map(() => 'EVA'))
  expect(Math.max(...sending.mock.calls.map(([message]) => message.length))).toBeLessThan(17 * 1024 * 1024)
})

it('The short documents of a very long list are sent together', async () => {
  const { professionalId } = await longGuests()
  const short = { type: 'client', email: '', name: 'EVA', surname: '', professionalId, createdAt: '' } as const
  const ids = Array.from({ length: 300 }, newId)
  await server.services.db.guests.insertMissing(ids.map((_id) => ({ _id, ...short })))
  const sending = vi.spyOn(Sender.prototype, 'send')
  await opened('guests', professionalId)
  await expect.poll(() => ids.every((id) => member.cache.collection('guests').get(id))).toBe(true)
  expect(sending.mock.calls.length).toBeLessThan(30)
})

it('Others are served while the server parses the many documents on which a list depends', async () => {
  const { professionalId } = await longGuests()
  const state = { turn: 0, isOver: false }
  const next = () => void (state.turn++, state.isOver || setImmediate(next))
  next()
  const parse = JSON.parse
  const turns = new Set<number>()
  vi.spyOn(JSON, 'parse').mockImplementation((text: string) => {
    if (text.length > 1024 * 1024) turns.add(state.turn)
    return parse(text) as unknown
  })
  await opened('decided', professionalId)
  state.isOver = true
  expect(turns.size).toBe(20)
})
