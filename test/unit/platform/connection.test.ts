import { afterEach, expect, it, vi } from 'vitest'
import { inChunks } from '@/both/platform/chunks'
import { Cache } from '@/client/platform/connection/cache'
import { carryThrough, newCall } from '@/client/platform/connection/optimistic'
import { type CallError, ServerConnection } from '@/client/platform/connection/serverConnection'

afterEach(() => void vi.useRealTimers())

/** A socket on which only the test sends messages. */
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

it('The page tries another connection if one never opens', () => {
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

it('After a connection that was lost during the sign-in, the next one is kept', () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const login = () => ({ accountId: 'laura', token: '' })
  const connection = connect({ open, login })
  const closeUntilNext = () => {
    heard.close!({ data: '' })
    for (const before = open.mock.calls.length; open.mock.calls.length === before;) vi.advanceTimersByTime(100)
  }
  // After six failures, the pauses between two attempts do not grow any more.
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

it('A change is still sent after a network that opens every connection but transmits nothing', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const statusChanged = vi.fn<(online: boolean) => void>()
  const connection = connect({ open, statusChanged })
  const answer = connection.call('addMessage', ['Hola'], 'seedofacall')
  for (let opened = 0; opened < 20; opened++) {
    heard.open!({ data: '' })
    // As when somebody looks at the phone again and again.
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

it('A call that stops the server each time is given up after some attempts', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const connection = connect({ open })
  const outcome = connection.call('addMessage', ['Hola'], 'seedofacall').catch(({ kind }: CallError) => kind)
  const times = () => sent.filter((message) => message.includes('"Hola"')).length
  for (let opened = 0; opened < 20; opened++) {
    const before = times()
    heard.open!({ data: '' })
    // The server answers only as long as it has not received the call.
    if (times() === before) heard.message!({ data: '[["pong"]]' })
    heard.close!({ data: '' })
    vi.advanceTimersByTime(15_000)
  }
  expect(times()).toBe(9)
  expect(await outcome).toBe('outcomeUnknown')
  connection.stop()
})

it('Calls keep their order on the device, within one millisecond and after its clock was set back', () => {
  vi.useFakeTimers()
  const connection = connect(silentSocket())
  const left = { ...newCall('begin', []), at: Date.now() + 1000 }
  void carryThrough({ cache: new Cache(), connection, login: () => undefined }, left, true)
  const presses = [left, ...['add', 'change', 'remove'].map((name) => newCall(name, []))]
  connection.stop()
  expect(presses.toReversed().toSorted((one, other) => one.at - other.at)).toEqual(presses)
})

it('A phone that wakes up replaces a dead connection within seconds', () => {
  vi.useFakeTimers()
  const { heard, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  // No timer runs while the phone sleeps.
  vi.setSystemTime(Date.now() + 3_600_000)
  connection.reconnect()
  vi.advanceTimersByTime(3000)
  expect(open).toHaveBeenCalledTimes(2)
  connection.stop()
})

it('A device that goes offline says so within seconds, even if messages were still on their way', () => {
  vi.useFakeTimers()
  const { heard, open } = silentSocket()
  const statusChanged = vi.fn<(online: boolean) => void>()
  const connection = connect({ open, statusChanged })
  heard.open!({ data: '' })
  connection.doubt()
  heard.message!({ data: '[["pong"]]' })
  vi.advanceTimersByTime(2000)
  expect(statusChanged).toHaveBeenLastCalledWith(false)
  connection.stop()
})

it('A connection is kept while chunks arrive, and their documents are shown as soon as they are complete', () => {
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

it('A connection is closed if its data cannot be decompressed, because what follows would be lost', async () => {
  const { heard, close, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  heard.message!({ data: new Uint8Array([255, 255, 255]).buffer })
  heard.message!({ data: '=' })
  await expect.poll(() => close).toHaveBeenCalledOnce()
  connection.stop()
})

it('A dead connection is replaced within seconds while a call waits, but not while a large one is being sent', () => {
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

it.each([[29, 'is asked about'], [30, 'is given up']])('A call that was sent %i days ago %s', async (days, fate) => {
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

it('A payment whose answer was lost more than a day ago is reported as unknown, and not repeated', async () => {
  vi.useFakeTimers()
  const { heard, sent, open } = silentSocket()
  const connection = connect({ open })
  heard.open!({ data: '' })
  const outcome = connection.call('createSubscriptionIntent', [], 'seedofacall').catch(({ kind }: CallError) => kind)
  heard.close!({ data: '' })
  // No timer runs while the computer is closed.
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  vi.advanceTimersByTime(1000)
  heard.open!({ data: '' })
  expect(sent.filter((message) => message.includes('createSubscriptionIntent'))).toHaveLength(1)
  expect(await outcome).toBe('outcomeUnknown')
  connection.stop()
})

it('A call that is refused temporarily is repeated under the same key, but only a few times', async () => {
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

it('A change that is made while somebody else signs in on the page is never sent from the new account', async () => {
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
  ['the person at the page is told at once', false, 1],
  ['a call of an earlier page is tried later', true, 2],
])('A call refused for an hour is repeated only if an earlier page has left it: %s', async (_, isLeft, times) => {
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
