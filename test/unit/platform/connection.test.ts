import { afterEach, expect, it, vi } from 'vitest'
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
