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

it.each([
  ['nothing is logged', 1, false, ['1', '0']],
  ['a set is logged', 1, true, ['1', '0']],
  ['it was only looked at the day before', 20, false, ['', '']],
  ['a set follows a look of the day before', 20, true, ['0', '0']],
])('A workout lasts from its start to its end, where %s', (_, hours, isLogged, [wanted, minutes]) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-04T18:00:00Z') })
  beginLogging(event)
  vi.setSystemTime(Date.now() + hours * 3_600_000)
  if (isLogged) saveProgressWorkout(event, (items) => withStatus(items, 0, 'completed'))
  expect(!!startOf(event._id)).toBe(wanted !== '')
  expect(beginLastWords(event).words.time).toMatchObject({ hours: wanted, minutes })
})
