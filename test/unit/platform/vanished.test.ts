import { expect, it, onTestFinished, vi } from 'vitest'
import { newProcessName, watchForVanished } from '@/server/platform/database/vanished'

it('A process of the version before counts as gone only once it has not come back after an outage', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const own = newProcessName()
  const present = [[own], [own, 'korvana-1'], [own], [own, 'korvana-1'], [own], [own], [own]]
  const told: boolean[] = []
  const query = () => Promise.resolve(present.shift()!.map((name) => ({ name })) as never[])
  const { close } = await watchForVanished(query, () => {}, (areAllNew) => void told.push(areAllNew))
  await vi.advanceTimersByTimeAsync(12_000)
  close()
  expect(told).toEqual([true, false, false, false, false, false, true])
})
