import { afterEach, expect, it, vi } from 'vitest'
import { withStatus } from '@/client/korvanaViews/loggedIn/client/training/logging'
import {
  beginLastWords, beginLogging, dropWorkingCopy, saveProgressWorkout, startOf,
} from '@/client/korvanaViews/loggedIn/client/training/shared/workingCopy'
import type { WorkoutEvent } from '@/collections/calEvents'
import { simple } from '@/server/demo/training/items'

vi.mock('@/client/platform/device/database', () => ({
  kept: async () => new Map(), keep: async () => true, changeKept: async () => {},
}))
vi.mock('@/client/platform/accounts/accounts', () => ({ userId: { value: 'ana' } }))
vi.mock('@/client/platform/connection/outbox', () => ({}))

const workout = { name: 'Pierna', description: '', exercises: [simple('Sentadilla', 1, '8', 60)] }
const date = '2026-05-04T00:00:00.000Z'
const event = { _id: 'pierna', type: 'workout', date, workout } as WorkoutEvent

afterEach(() => {
  dropWorkingCopy(event._id)
  vi.useRealTimers()
})

it.each([false, true])('The duration of a workout counts from its first start (something logged: %s)', (isLogged) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-04T18:00:00Z') })
  beginLogging(event)
  vi.setSystemTime(Date.now() + 3_600_000)
  beginLogging(event)
  if (isLogged) saveProgressWorkout(event, (items) => withStatus(items, 0, 'completed'))
  expect(startOf(event._id)).toBe('2026-05-04T18:00:00.000Z')
  expect(beginLastWords(event).words.time).toMatchObject({ hours: '1', minutes: '0' })
})
