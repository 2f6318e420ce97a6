import { expect, it, vi } from 'vitest'
import { withTimeout } from '@/client/platform/device/timeout'

/** Blocks the thread, like a page that draws on a busy phone. */
const block = (time: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, time)

it('The device\'s database times out only if it does not answer, not if the page was too busy to notice', async () => {
  vi.useFakeTimers()
  const silence = withTimeout(new Promise(() => {})).catch(String)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await silence).toContain('does not answer')
  vi.useRealTimers()

  // After a timeout, the next answer has only one second.
  const answer = withTimeout(new Promise((resolve) => void setImmediate(resolve, 'answer')))
  block(1200)
  expect(await answer).toBe('answer')
})
