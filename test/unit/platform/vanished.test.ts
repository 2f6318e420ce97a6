import { expect, it, onTestFinished, vi } from 'vitest'
import { Changes } from '@/server/platform/database/documents/changes'
import { followOtherProcesses } from '@/server/platform/database/processes/otherProcesses'
import { newProcessName, watchForVanished } from '@/server/platform/database/processes/vanished'

it('Processes of the previous version count as ended only if none reconnects after an outage', async () => {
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

it('A process starts only once those of the previous version know of it, and store no histories any more', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const names = [newProcessName(), 'korvana-2-former'].map((name) => ({ name }))
  const told: boolean[] = []
  const ready = vi.fn<() => void>()
  const starting = watchForVanished(() => Promise.resolve(names as never[]), () => {}, (isSo) => void told.push(isSo))
  void starting.then(ready)
  // Processes of the previous version check every two seconds.
  await vi.advanceTimersByTimeAsync(2500)
  expect(ready).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(2500)
  expect(ready).toHaveBeenCalled()
  expect(told).toEqual([false, false])
  const { close } = await starting
  close()
})

it('Beside a process of the previous version, histories are merged by one statement at a time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const names = [newProcessName()]
  const asked: string[] = []
  const query = (sql: string) => {
    asked.push(sql)
    return sql.startsWith('UPDATE') ? new Promise(() => {}) : Promise.resolve(names.map((name) => ({ name })))
  }
  const changes = new Changes()
  await followOtherProcesses({ query, listen: async () => {}, notify: async () => {} } as never, changes, names[0]!)
  names.push('korvana-1')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked.filter((sql) => sql.startsWith('UPDATE'))).toHaveLength(1)
  await changes.otherProcesses!.close()
})
