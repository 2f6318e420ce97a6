import { afterEach, expect, it, vi } from 'vitest'
import { inPieces } from '@/both/pieces'
import { Cache } from '@/client/platform/line/cache'
import { Connection } from '@/client/platform/line/connection'

afterEach(() => void vi.useRealTimers())

/** One on which only the test speaks. */
function silentLine() {
  const heard: Record<string, (event: { data: unknown }) => void> = {}
  const addEventListener = (type: string, hear: (event: { data: unknown }) => void) => void (heard[type] = hear)
  const socket = { send() {}, close() {}, addEventListener }
  return { heard, open: vi.fn<() => typeof socket>(() => socket) }
}

it('a line that is never made is given up for another', () => {
  vi.useFakeTimers()
  let opened = 0
  let closed = 0
  const open = () => {
    opened++
    return { send() {}, close: () => void closed++, addEventListener() {} }
  }
  const connection = new Connection({ open, cache: new Cache(), login: () => undefined, loginEnded() {} })
  vi.advanceTimersByTime(60_000)
  expect(opened).toBeGreaterThan(2)
  connection.stop()
  expect(closed).toBeGreaterThanOrEqual(opened)
  const last = opened
  vi.advanceTimersByTime(60_000)
  expect(opened).toBe(last)
})

it('a phone that wakes from a long sleep soon has another line if the old one is dead', () => {
  vi.useFakeTimers()
  const { heard, open } = silentLine()
  const connection = new Connection({ open, cache: new Cache(), login: () => undefined, loginEnded() {} })
  heard.open!({ data: undefined })
  // No timer runs meanwhile.
  vi.setSystemTime(Date.now() + 3_600_000)
  connection.reconnect()
  vi.advanceTimersByTime(3000)
  expect(open).toHaveBeenCalledTimes(2)
  connection.stop()
})

it('a line is kept while pieces flow, and their result shows at once', () => {
  vi.useFakeTimers()
  const { heard, open } = silentLine()
  const cache = new Cache()
  const connection = new Connection({ open, cache, login: () => undefined, loginEnded() {} })
  connection.open('exercises', [], () => {})
  heard.open!({ data: undefined })
  const documents = Array.from({ length: 3000 }, (_, index) => ({ _id: `${index}`, name: 'x'.repeat(200) }))
  for (const data of inPieces(JSON.stringify([['ready', 1, [['exercises', documents]]]]))) {
    expect(cache.collection('exercises').find()).toEqual([])
    vi.advanceTimersByTime(3000)
    heard.message!({ data })
  }
  expect(cache.collection('exercises').find()).toHaveLength(3000)
  expect(open).toHaveBeenCalledOnce()
  connection.stop()
})
