import { expect, it } from 'vitest'
import { applyEdits, editsBetween } from '@/both/platform/edits'
import { withIds } from '@/both/training/logged'
import { simpleItem } from '@/client/korvanaViews/loggedIn/professional/training/editor/items'
import { pictureProblem } from '@/server/platform/files/pixels'

/**
 * Tests that the longest accepted input takes only a moment, since one thread serves everybody. It would take a hundred
 * times as long if the time grew with the square of the size.
 */

const exercise = simpleItem({ _id: 'a', name: 'Sentadilla', url: false, images: false })
const results = (reps: number) => Array.from({ length: 20_000 }, () => ({ reps }))

it.each<[string, () => unknown]>([
  ['a picture of nothing but markers', () => pictureProblem('image/jpeg', Buffer.alloc(200_000, 0xff))],
  ['a workout of exercises without ids', () => withIds(Array.from({ length: 20_000 }, () => exercise))],
  ['a long list in which all has changed', () => applyEdits(results(1), editsBetween(results(1), results(2)))],
])('%s does not block the server', (_, work) => {
  const before = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(before)
  expect((user + system) / 1000).toBeLessThan(1500)
})
