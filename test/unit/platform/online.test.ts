import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { isBarred, online } from '@/client/platform/connection/online'

vi.useFakeTimers()
afterEach(() => void vi.unstubAllGlobals())

async function after(seconds: number): Promise<boolean> {
  await vi.advanceTimersByTimeAsync(1000 * seconds)
  return isBarred.value
}

it('The network is blamed only if the connection has failed again while pages could be loaded', async () => {
  vi.stubGlobal('fetch', () => new Promise((answer) => setTimeout(answer, 2000, { ok: true })))
  online.value = true
  await nextTick()
  online.value = false
  expect(await after(18), 'the line may be just back').toBe(false)
  online.value = true
  expect(await after(30), 'it was').toBe(false)
  for (const [isOnline, seconds] of [[false, 9], [true, 11], [false, 6]] as const) {
    online.value = isOnline
    expect(await after(seconds), 'it comes and goes').toBe(false)
  }
  online.value = true
  await nextTick()
  online.value = false
  expect(await after(30)).toBe(true)
})
