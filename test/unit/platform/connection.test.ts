import { afterEach, expect, it, vi } from 'vitest'
import { inPieces } from '@/both/pieces'
import { Cache } from '@/client/platform/line/cache'
import { Connection } from '@/client/platform/line/connection'

afterEach(() => void vi.useRealTimers())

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

it('a line is kept while pieces flow, and their result shows at once', () => {
  vi.useFakeTimers()
  const heard: Record<string, (event: { data: unknown }) => void> = {}
  const addEventListener = (type: string, hear: (event: { data: unknown }) => void) => void (heard[type] = hear)
  const socket = { send() {}, close() {}, addEventListener }
  const open = vi.fn<() => typeof socket>(() => socket)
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
