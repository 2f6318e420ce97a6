import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { online } from '@/client/platform/connection/online'
import { refusal, subscribe } from '@/client/platform/connection/subscriptions'

vi.hoisted(() => vi.stubGlobal('navigator', {}))

/** The page's open subscriptions, each with the callback that makes it ready. */
const opened = vi.hoisted(() => new Map<string, () => void>())
const refuse = vi.hoisted(() => new Map<string, (reason: string) => void>())
/** True while the connection is dead. The page may notice that only after a while. */
const network = vi.hoisted(() => ({ isDead: false }))

vi.mock('@/client/platform/connection/feeds', () => ({ onDevice: () => undefined }))
vi.mock('@/client/platform/connection/page', () => ({
  connection: {
    open(_name: string, [id]: [string], ready: () => void, refused: (reason: string) => void) {
      opened.set(id, ready)
      refuse.set(id, refused)
      return () => opened.delete(id)
    },
    async nextSign() {
      while (network.isDead) await new Promise((resolve) => setTimeout(resolve, 100))
    },
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  online.value = true
  network.isDead = false
})
afterEach(() => void vi.useRealTimers())

/** Returns the open subscriptions after some time. A closed one stays open for a while, for the next screen. */
async function later(): Promise<string[]> {
  await nextTick()
  await vi.advanceTimersByTimeAsync(5000)
  return [...opened.keys()]
}

test('A subscription whose arguments change keeps its documents until the next ones arrive', async () => {
  const shown = ref('ana')
  const screen = effectScope()
  const { ready } = screen.run(() => subscribe('clientProfileByID', () => [shown.value]))!
  opened.get('ana')!()

  shown.value = 'eva'
  expect(await later()).toEqual(['ana', 'eva'])
  expect(ready.value).toBe(false)
  opened.get('eva')!()
  expect(await later()).toEqual(['eva'])

  // Another screen already has this subscription.
  const other = subscribe('clientProfileByID', ['leo'])
  opened.get('leo')!()
  shown.value = 'leo'
  expect(await later()).toEqual(['leo'])
  expect(ready.value).toBe(true)

  other.stop()
  expect(await later()).toEqual(['leo'])
  screen.stop()
  expect(await later()).toEqual([])
})

test('Without a connection, the next screen still finds the documents of the last one, as outdated ones', async () => {
  const list = subscribe('clientProfileByID', ['ana'])
  opened.get('ana')!()
  network.isDead = true
  list.stop()
  expect(await later()).toEqual(['ana'])
  online.value = false
  const again = subscribe('clientProfileByID', ['ana'])
  expect([again.ready.value, again.isCurrent.value]).toEqual([true, false])
  again.stop()
  network.isDead = false
  expect(await later()).toEqual([])
})

test('A refused subscription is reported only on the screen that waits for it', async () => {
  const everywhere = subscribe('clientProfileByID', ['ana'])
  refuse.get('ana')!('Mañana')
  expect(refusal.value).toBe('Mañana')
  const other = subscribe('clientProfileByID', ['eva'])
  expect(refusal.value).toBeUndefined()
  opened.get('eva')!()
  // Every other list is ready, so the screen can only be waiting for the refused one.
  expect(refusal.value).toBe('Mañana')
  opened.get('ana')!()
  expect(refusal.value).toBeUndefined()
  everywhere.stop()
  other.stop()
  await later()
})
