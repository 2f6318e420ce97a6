import { expect, it, vi } from 'vitest'
import { withTimeout } from '@/client/platform/device/timeout'

/** Nothing else runs meanwhile, as in a page that draws on a busy phone. */
const block = (time: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, time)

it('Only what does not answer has failed, not what was answered while the page was busy', async () => {
  vi.useFakeTimers()
  const silence = withTimeout(new Promise(() => {})).catch(String)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await silence).toContain('does not answer')
  vi.useRealTimers()

  // Now it waits for a second.
  const answer = withTimeout(new Promise((resolve) => void setImmediate(resolve, 'answer')))
  block(1200)
  expect(await answer).toBe('answer')
})
