import { afterEach, expect, it, vi } from 'vitest'
import { inChunks } from '@/both/platform/chunks'
import { Cache } from '@/client/platform/connection/cache'
import { carryThrough, newCall } from '@/client/platform/connection/optimistic'
import { type CallError, ServerConnection } from '@/client/platform/connection/serverConnection'

afterEach(() => void vi.useRealTimers())

/** One on which only the test speaks. */
function silentSocket() {
  type Hear = (event: { data: string | ArrayBuffer }) => void
  const heard: Record<string, Hear> = {}
  const addEventListener = (type: string, hear: Hear) => void (heard[type] = hear)
  const sent: string[] = []
  const close = vi.fn<() => void>()
  const socket = { send: (text: string) => void sent.push(text), close, addEventListener }
  return { heard, sent, close, open: vi.fn<() => typeof socket>(() => socket) }
}

type Options = ConstructorParameters<typeof ServerConnection>[0]
const connect = (options: Pick<Options, 'open'> & Partial<Options>) =>
  new ServerConnection({ cache: new Cache(), login: () => undefined, loginEnded() {}, ...options })

it('a connection that is never made is given up for another', () => {
  vi.useFakeTimers()
  let opened = 0
  let closed = 0
  const open = () => {
    opened++
    return { send() {}, close: () => void closed++, addEventListener() {} }
  }
  const connection = connect({ open })
  vi.advanceTimersByTime(60_000)
  expect(opened).toBeGreaterThan(2)
  connection.stop()
  expect(closed).toBeGreaterThanOrEqual(opened)
  const last = opened
  vi.advanceTimersByTime(60_000)
  expect(opened).toBe(last)
})

it('a connection that dies during the sign-in is followed by one that lasts', () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const login = () => ({ accountId: 'laura', token: '' })
  const connection = connect({ open, login })
  const closeUntilNext = () => {
    heard.close!({ data: '' })
    for (const before = open.mock.calls.length; open.mock.calls.length === before;) vi.advanceTimersByTime(100)
  }
  // After so long without a server the pauses do not grow any more.
  for (let failures = 0; failures < 6; failures++) closeUntilNext()
  heard.open!({ data: '' })
  vi.spyOn(Math, 'random').mockReturnValueOnce(1).mockReturnValue(0)
  closeUntilNext()
  vi.mocked(Math.random).mockRestore()
  heard.open!({ data: '' })
  const [, id] = JSON.parse(sent.at(-1)!) as unknown[]
  for (const message of [['answer', id, true], ['pong']]) heard.message!({ data: JSON.stringify([message]) })
  vi.advanceTimersByTime(10_000)
  expect(open).toHaveBeenCalledTimes(8)
  connection.stop()
})

it('what somebody has changed outlasts a network that opens every connection and carries nothing', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const statusChanged = vi.fn<(online: boolean) => void>()
  const connection = connect({ open, statusChanged })
  const answer = connection.call('addMessage', ['Hola'], 'seedofacall')
  for (let opened = 0; opened < 20; opened++) {
    heard.open!({ data: '' })
    // Somebody looks at the phone again and again.
    connection.reconnect()
    for (const before = open.mock.calls.length; open.mock.calls.length === before;) vi.advanceTimersByTime(100)
  }
  expect(statusChanged).not.toHaveBeenCalledWith(true)
  heard.open!({ data: '' })
  heard.message!({ data: '[["pong"]]' })
  expect(sent.at(-1)).toContain('"Hola"')
  heard.message!({ data: '[["answer",1,"done"]]' })
  expect(await answer).toBe('done')
  connection.stop()
})

it('a call that ends the server whenever it comes is given up after some tries', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const connection = connect({ open })
  const outcome = connection.call('addMessage', ['Hola'], 'seedofacall').catch(({ kind }: CallError) => kind)
  const times = () => sent.filter((message) => message.includes('"Hola"')).length
  for (let opened = 0; opened < 20; opened++) {
    const before = times()
    heard.open!({ data: '' })
    // It has no time for a word once the call is there.
    if (times() === before) heard.message!({ data: '[["pong"]]' })
    heard.close!({ data: '' })
    vi.advanceTimersByTime(15_000)
  }
  expect(times()).toBe(9)
  expect(await outcome).toBe('outcomeUnknown')
  connection.stop()
})

it('presses keep their order on the device: of one millisecond, and after its clock has been set back', () => {
  vi.useFakeTimers()
  const connection = connect(silentSocket())
  const left = { ...newCall('begin', []), at: Date.now() + 1000 }
  void carryThrough({ cache: new Cache(), connection, login: () => undefined }, left, true)
  const presses = [left, ...['add', 'change', 'remove'].map((name) => newCall(name, []))]
  connection.stop()
  expect(presses.toReversed().toSorted((one, other) => one.at - other.at)).toEqual(presses)
})

it('a phone that wakes from a long sleep soon has another connection if the old one is dead', () => {
  vi.useFakeTimers()
  const { heard, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  // No timer runs meanwhile.
  vi.setSystemTime(Date.now() + 3_600_000)
  connection.reconnect()
  vi.advanceTimersByTime(3000)
  expect(open).toHaveBeenCalledTimes(2)
  connection.stop()
})

it('a connection is kept while chunks flow, and their result shows at once', () => {
  vi.useFakeTimers()
  const { heard, open } = silentSocket()
  const cache = new Cache()
  const connection = connect({ open, cache })
  connection.open('exercises', [], () => {})
  heard.open!({ data: '' })
  const documents = Array.from({ length: 3000 }, (_, index) => ({ _id: `${index}`, name: 'x'.repeat(200) }))
  for (const data of inChunks(JSON.stringify([['ready', 1, [['exercises', documents]]]]))) {
    expect(cache.collection('exercises').find()).toEqual([])
    vi.advanceTimersByTime(3000)
    heard.message!({ data })
  }
  expect(cache.collection('exercises').find()).toHaveLength(3000)
  expect(open).toHaveBeenCalledOnce()
  connection.stop()
})

it('a connection that brings what cannot be decompressed is ended: what follows it would be lost', async () => {
  const { heard, close, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  heard.message!({ data: new Uint8Array([255, 255, 255]).buffer })
  heard.message!({ data: '=' })
  await expect.poll(() => close).toHaveBeenCalledOnce()
  connection.stop()
})

it('a dead connection is given up within seconds while a call waits, but not while a large one is on its way', () => {
  vi.useFakeTimers()
  const { heard, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  heard.message!({ data: '[["pong"]]' })
  vi.advanceTimersByTime(10_000)
  expect(open).toHaveBeenCalledOnce()
  void connection.call('addMessage', ['x'.repeat(100_000)], 'seedofacall').catch(() => {})
  vi.advanceTimersByTime(10_000)
  expect(open).toHaveBeenCalledOnce()
  heard.message!({ data: '[["pong"]]' })
  vi.advanceTimersByTime(7000)
  expect(open).toHaveBeenCalledTimes(2)
  connection.stop()
})

it.each([[29, 'is asked about'], [30, 'is given up']])('a call that was sent %i days ago %s', async (days, fate) => {
  const { heard, sent, open } = silentSocket()
  const login = () => ({ accountId: 'laura', token: '' })
  const connection = connect({ open, login })
  const kept = { accountId: 'laura', sentAt: Date.now() - days * 24 * 3_600_000, isLeft: true, sent() {} }
  const answer = connection.call('newBodyStats', [], 'seedofacall', kept).catch(({ kind }: CallError) => kind)
  heard.open!({ data: '' })
  heard.message!({ data: '[["answer",2,true]]' })
  if (fate === 'is asked about') {
    expect(sent.at(-1)).toBe('["call",1,"newBodyStats",[],"seedofacall",true]')
    heard.message!({ data: '[["answer",1,"done"]]' })
  }
  expect(await answer).toBe(fate === 'is asked about' ? 'done' : 'outcomeUnknown')
  connection.stop()
})

it('a payment whose answer was lost more than a day ago is told as one of which nobody knows', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  const outcome = connection.call('createSubscriptionIntent', [], 'seedofacall').catch(({ kind }: CallError) => kind)
  heard.close!({ data: '' })
  // A computer that is closed lets no timer run.
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  vi.advanceTimersByTime(1000)
  heard.open!({ data: '' })
  expect(sent.filter((message) => message.includes('createSubscriptionIntent'))).toHaveLength(1)
  expect(await outcome).toBe('outcomeUnknown')
  connection.stop()
})

it('a call that is refused only in passing goes out again as the same, until that is too often', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  const call = connection.call('addMessage', [], 'seedofacall')
  let answered = 0
  const refusing = setInterval(() => {
    for (; answered < sent.length; answered++) {
      const isCall = sent[answered]!.includes('addMessage')
      heard.message!({ data: isCall ? '[["refused",1,"Demasiadas peticiones",true]]' : '[["pong"]]' })
    }
  }, 500)
  const outcome = call.catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await outcome).toMatchObject({ reason: 'Demasiadas peticiones' })
  clearInterval(refusing)
  connection.stop()
  const [first, again] = ['["call",1,"addMessage",[],"seedofacall"]', '["call",1,"addMessage",[],"seedofacall",true]']
  expect(sent.filter((message) => message.includes('addMessage'))).toEqual([first, again, again, again])
})

it('what somebody changes while another signs in on the same page is never sent as the other\'s', async () => {
  const { heard, sent, open } = silentSocket()
  let accountId = 'laura'
  const connection = connect({ open, login: () => ({ accountId, token: '' }) })
  heard.open!({ data: '' })
  heard.message!({ data: '[["answer",1,true]]' })
  const signedIn = connection.call('login', [], 'seedofalogin').then(() => (accountId = 'marta'))
  const kept = { accountId, isLeft: false, sent() {} }
  const change = connection.call('addMessage', [], 'seedofacall', kept).catch((error: unknown) => error)
  heard.message!({ data: '[["answer",2,true]]' })
  await signedIn
  expect(sent.join('')).not.toContain('addMessage')
  expect(await change).toMatchObject({ isPutBy: true })
  connection.stop()
})

it.each([
  ['told at once to whoever sits before it', false, 1],
  ['tried later for an earlier page', true, 2],
])('what a limit refuses for an hour is %s', async (_, isLeft, times) => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const login = () => ({ accountId: 'laura', token: '' })
  const connection = connect({ open, login })
  heard.open!({ data: '' })
  heard.message!({ data: '[["answer",1,true]]' })
  const kept = { accountId: 'laura', isLeft, sent() {} }
  const refusal = connection.call('addMessage', [], 'seedofacall', kept).catch(({ reason }: CallError) => reason)
  heard.message!({ data: '[["refused",2,"Demasiados mensajes",true,3600000]]' })
  await vi.advanceTimersByTimeAsync(1500)
  expect(sent.filter((message) => message.includes('addMessage'))).toHaveLength(times)
  heard.message!({ data: '[["refused",2,"Ya no existe"]]' })
  expect(await refusal).toBe(isLeft ? 'Ya no existe' : 'Demasiados mensajes')
  connection.stop()
})
