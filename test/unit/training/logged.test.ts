import { expect, test } from 'vitest'
import { withLogged } from '@/both/training/logged'
import { exercisesOf } from '@/both/training/planned'
import { withSet } from '@/client/korvanaViews/loggedIn/client/training/logging'
import {
  draftOf, grouped, type Row, rowOf, simpleItem, split, withoutSelected, workoutOf,
} from '@/client/korvanaViews/loggedIn/professional/training/editor/items'
import type { SimpleItem, WorkoutItem } from '@/collections/workouts'

/**
 * Items are written as "A100=5+": an exercise, its target, the repetitions that were logged for its one set, and its
 * mark. Supersets are in brackets.
 */
const marks = { completed: '+', missed: '-', pending: '' }

function read(text: string): SimpleItem {
  const [, name = '', target = '', reps, mark] = /^(\w)(\d*)(?:=(\d))?([+-]?)$/.exec(text) ?? []
  const status = mark === '+' ? 'completed' : mark === '-' ? 'missed' : 'pending'
  const result = reps ? { sets: [{ reps, weight: '' }] } : undefined
  return { ...simpleItem({ _id: name, name, url: false, images: false }), sets: 1, target, status, result }
}

const written = (items: WorkoutItem[]) => items.map((item) => {
  const exercises = exercisesOf(item).map(({ name, target, result }) =>
    name + target + (result?.sets[0]?.reps ? `=${result.sets[0].reps}` : ''))
  return (item.type === 'superset' ? `(${exercises.join(' ')})` : exercises.join('')) + marks[item.status]
}).join(' ')

const asked = (text: string) => text.split(' ').map(read)

/** Changes a planned workout as the trainer's editor does. */
function edit(items: WorkoutItem[], change: (rows: Row[]) => Row[]): WorkoutItem[] {
  const draft = draftOf({ name: '', description: '', exercises: items })
  return workoutOf({ ...draft, rows: change(draft.rows) }).exercises
}

const select = (rows: Row[], ...positions: number[]) =>
  rows.map((row, position) => ({ ...row, isSelected: positions.includes(position) }))
const without = (...positions: number[]) => (rows: Row[]) => withoutSelected(select(rows, ...positions))
const retarget = (rows: Row[]) => rows.map((row, at) => (at ? row : rowOf({ ...row.item, target: '60' } as SimpleItem)))
const group = (...positions: number[]) => (rows: Row[]) => grouped(select(rows, ...positions))

test.each([
  ['a corrected target', retarget, 'A100=5 B A20=9+', 'A60=5 B A20=9+'],
  ['another order', (rows: Row[]) => rows.toReversed(), 'A100=5 B A20=9+', 'A20=9+ B A100=5'],
  ['one more like the first, before it', (rows: Row[]) => [rowOf(read('A60')), ...rows], 'A=5 B A', 'A60 A100=5 B A20'],
  ['a new exercise', (rows: Row[]) => [rowOf(read('C')), ...rows], 'A100=5 B A20=9+', 'C A100=5 B A20=9+'],
  ['one of two like it gone', without(0), 'A100=5 B A20=9+', 'B A20=9+ A100=5+'],
  ['gone, of which nothing was done', without(0, 1), 'A100 B- A20=9', 'A20=9'],
  ['gone, and marked without a set', without(0), 'A100+ B A20', 'B A20 A100+'],
  ['gone, and added again', (rows: Row[]) => [...rows.slice(1), rowOf(read('A60'))], 'A100=5 B A20=9', 'B A20=9 A60=5'],
  ['joined in a superset', group(0, 1), 'A100=5 B A20=9+', '(A100=5 B) A20=9+'],
  ['nothing', (rows: Row[]) => rows, 'A100 B=1- A20', 'A100 B=1- A20'],
])('Logged sets stay with their exercise when the trainer changes the plan: %s', (_, change, logged, expected) => {
  const planned = asked('A100 B A20')
  const changed = withLogged(edit(planned, change), asked(logged))
  expect(written(changed)).toBe(expected)
  // The server does the same again with the page's result.
  expect(written(withLogged(edit(planned, change), changed))).toBe(expected)
  expect(edit(planned, (rows) => rows)).toEqual(planned)
})

test.each([
  ['left alone', '', '', '7', '7'],
  ['logged on both', '', '8', '7', '8'],
  ['emptied', '5', '', '7', ''],
  ['corrected on the other', '5', '5', '7', '7'],
  ['taken out of the plan', '5', undefined, '5', undefined],
])('A set that is %s is merged: it was "%s", here "%s" and elsewhere "%s"', (_, was, here, elsewhere, expected) => {
  const [first] = asked('A100')
  const items = (...reps: (string | undefined)[]): SimpleItem[] =>
    [{ ...first!, result: { sets: reps.flatMap((each) => (each === undefined ? [] : { reps: each, weight: '' })) } }]
  const [merged] = withLogged(items('1', elsewhere), items('1', here), items('1', was)) as SimpleItem[]
  expect(merged?.result).toEqual(items('1', expected)[0]?.result)
})

test('Logged exercises of a superset are kept when the trainer changes or splits it', () => {
  const planned = edit(asked('A B C'), group(0, 1, 2))
  const log = (items: WorkoutItem[], member: number, reps: string) =>
    withSet(items, { position: 0, member, set: 0 }, { reps })
  const logged = log(log(planned, 0, '1'), 2, '3')
  expect(written(withLogged(edit(planned, without(0)), logged))).toBe('(A=1 C=3)+')
  const apart = edit(planned, (rows) => without(0)(split(select(rows, 0))))
  expect(written(withLogged(apart, logged))).toBe('B C=3 (A=1)+')
})
