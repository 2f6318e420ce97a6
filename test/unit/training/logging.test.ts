import { expect, test } from 'vitest'
import { workoutCompliance } from '@/both/training/items'
import { exercisesOf } from '@/both/training/planned'
import {
  elapsedSince, turnOf, withAllSets, withSet, withStatus,
} from '@/client/korvanaViews/loggedIn/client/training/logging'
import { lettersOf } from '@/client/korvanaViews/loggedIn/client/training/shared/letters'
import type { WorkoutItem } from '@/collections/workouts'
import { block, rest, simple, superset } from '@/server/demo/training/items'

const thrust = simple('Hip thrust', 2, '10', 60)
const items = [block('Fuerza'), thrust, rest(90), thrust, superset(3, ['Hip thrust', '8', 0], ['Plancha', '', 30])]

const logged = (all: WorkoutItem[]) =>
  all.flatMap(exercisesOf).map(({ result }) => result?.sets.map(({ reps, weight }) => `${reps}x${weight}`).join(' '))

const logAll = (all: WorkoutItem[], position: number, member = 0) =>
  [0, 1].reduce((copy, set) => withSet(copy, { position, member, set }, { reps: '8' }), all)

test('Each occurrence of an exercise in a workout keeps its own sets and mark', () => {
  // Copied as by the state, so that no two items are the same object.
  let copy: WorkoutItem[] = JSON.parse(JSON.stringify(items))
  copy = withSet(copy, { position: 3, member: 0, set: 1 }, { reps: '9' })
  copy = withSet(copy, { position: 4, member: 1, set: 2 }, { weight: '7.5' })
  copy = withStatus(withStatus(copy, 1, 'completed'), 1, 'missed')

  expect(logged(copy)).toEqual(['x x', 'x 9x', 'x x x', 'x x x7.5'])
  expect(copy.map(({ status }) => status)).toEqual(['pending', 'missed', 'pending', 'pending', 'pending'])
  expect([copy[0], copy[2]]).toEqual([items[0], items[2]])
  expect(copy[4]).not.toHaveProperty('result')
})

test.each<[share: number | undefined, what: string, mark: (items: WorkoutItem[]) => WorkoutItem[]]>([
  [undefined, 'nothing', (copy) => copy],
  [0, 'one of its two sets', (copy) => withSet(copy, { position: 0, member: 0, set: 0 }, { reps: '9' })],
  [50, 'every set', (copy) => logAll(copy, 0)],
  [0, 'every set, and that it was not done', (copy) => withStatus(logAll(copy, 0), 0, 'missed')],
  [50, 'the button alone', (copy) => withStatus(copy, 0, 'completed')],
  [0, 'one exercise of the superset', (copy) => logAll(copy, 1, 0)],
  [100, 'every set of all', (copy) => logAll(logAll(logAll(copy, 0), 1, 0), 1, 1)],
])('%s %% of a workout is done after logging %s', (share, _, mark) => {
  expect(workoutCompliance(mark([thrust, superset(2, ['Hip thrust', '8', 0], ['Plancha', '', 30])]))).toBe(share)
})

test.each<[position: number, what: string, mark: (items: WorkoutItem[]) => WorkoutItem[]]>([
  [1, 'nothing', (copy) => copy],
  [3, 'the first', (copy) => withStatus(copy, 1, 'missed')],
  [3, 'one set of the second', (copy) => withSet(copy, { position: 3, member: 0, set: 1 }, { reps: '9' })],
  [4, 'the second', (copy) => logAll(copy, 3)],
  [1, 'the last', (copy) => withStatus(copy, 4, 'completed')],
  [-1, 'all', (copy) => [1, 3, 4].reduce((all, position) => withStatus(all, position, 'completed'), copy)],
])('Item %i of a workout is next after logging %s', (position, _, mark) => {
  const marked = mark(JSON.parse(JSON.stringify(items)))
  expect(marked.findIndex((item) => item === turnOf(marked))).toBe(position)
})

test.each([[1, '1x5'], ['3', '1x5 2x5 x']])('Stored sets are fitted to a plan of %s sets', (sets, expected) => {
  const result = { sets: [{ reps: '1', weight: '5' }, { reps: '2', weight: '5' }] }
  expect(logged(withAllSets([{ ...thrust, sets, result }]))).toEqual([expected])
})

test.each([
  ['2030-01-01T11:02:03.900Z', '1 2 3'],
  ['2030-01-02T12:00:03.000Z', '26 0 3'],
  ['2030-01-01T09:00:00.000Z', '0 0 0'],
])('The time from ten o\'clock to %s is "%s" in hours, minutes and seconds', (now, expected) => {
  expect(Object.values(elapsedSince('2030-01-01T10:00:00.000Z', Date.parse(now))).join(' ')).toBe(expected)
})

test('Letters of exercises skip rests, begin again after a title and continue after Z', () => {
  expect(lettersOf([thrust, ...items])).toEqual(['A', '', 'A', '', 'B', 'C'])
  expect(lettersOf(Array.from({ length: 28 }, () => thrust)).slice(25)).toEqual(['Z', 'AA', 'AB'])
})
