import { describe, expect, it, vi } from 'vitest'
import { moved } from '@/client/korvanaViews/common/reorder/moved'
import {
  blockItem, countOf, draftOf, grouped, restItem, type Row, rowOf, simpleItem, split, withoutSelected, workoutOf,
} from '@/client/korvanaViews/loggedIn/professional/training/editor/items'
import { laterNamesakes } from '@/client/korvanaViews/loggedIn/professional/training/editor/namesakes'
import { restChoices } from '@/client/korvanaViews/loggedIn/professional/training/editor/rests'
import type { SupersetItem, WorkoutItem } from '@/collections/workouts'

/** Lists are written as "A* ~ # AB": an exercise that is selected, a rest, a block, a superset. */
const exercise = (name: string) => simpleItem({ _id: `id${name}`, name, url: false, images: [`photo${name}`] })
const selected = (item: WorkoutItem): Row => ({ ...rowOf(item), isSelected: true })

function itemOf(word: string): WorkoutItem {
  if (word === '~') return restItem([])
  if (word === '#') return blockItem([])
  return word.length > 1 ? grouped(word.split('').map(exercise).map(selected))[0]!.item : exercise(word)
}

function wordOf(item: WorkoutItem): string {
  if (item.type === 'superset') return item.supersetExercises.map((each) => each.supersetName_provisional).join('')
  return item.type === 'simple' ? item.name_provisional : { rest: '~', block: '#' }[item.type]
}

const read = (text: string): Row[] =>
  text.split(' ').map((word) => ({ ...rowOf(itemOf(word.replace('*', ''))), isSelected: word.endsWith('*') }))
const written = (rows: Row[]) => rows.map(({ item, isSelected }) => wordOf(item) + (isSelected ? '*' : '')).join(' ')

describe('The items of a workout', () => {
  const firstToEnd = (rows: Row[]) => moved(rows, 0, rows.length - 1)
  const operations = { grouped, split, withoutSelected, firstToEnd }

  it.each([
    ['grouped', 'A B* ~ C*', 'A BC ~'],
    ['grouped', 'AB* C*', 'ABC'],
    ['grouped', 'C* D AB*', 'CAB D'],
    ['grouped', '#* A* ~* B*', '# AB ~'],
    ['grouped', '~* ~* A*', '~* ~* A*'],
    ['split', 'A BC* D', 'A B C D'],
    ['split', 'A* BC', 'A* BC'],
    ['split', 'AB* CD*', 'AB* CD*'],
    ['withoutSelected', 'A* B CD* ~ #*', 'B ~'],
    ['firstToEnd', 'A* B C', 'B C A*'],
  ] as const)('%s: %s gives %s', (operation, before, after) => {
    expect(written(operations[operation](read(before)))).toBe(after)
  })

  it('keep everything that was typed when they join and leave a superset, but no results', () => {
    const squat = { ...exercise('A'), target: '8-12', sets: '5', notes: 'Lento' }
    const superset = grouped([exercise('B'), { ...squat, result: { sets: [] } }].map(selected))[0]!.item
    expect(superset).toMatchObject({ rounds: '5' })
    const larger = grouped([superset, exercise('C')].map(selected))[0]!.item
    expect(split([selected(larger)]).map(({ item }) => item))
      .toEqual([{ ...exercise('B'), sets: '5' }, squat, { ...exercise('C'), sets: '5' }])
  })

  it.each([
    [['30', '30'], ['0', '0']],
    [['90', '30'], ['0', '90']],
    [['30', '60', '30'], ['0', '0', '60']],
    [['60', '0', '90'], ['0', '0', '90']],
  ])('with the rests %j get %j in a superset, and their own again when it is split', (set, inRound) => {
    const superset = grouped(set.map((rest) => selected({ ...exercise('A'), rest })))[0]!.item
    const rests = (item: WorkoutItem) =>
      (item.type === 'superset' ? item.supersetExercises.map(({ supersetRest }) => supersetRest) : [])
    expect(rests(superset)).toEqual(inRound)
    // The added exercise is now the last one of a round.
    const larger = grouped([superset, exercise('B')].map(selected))[0]!.item
    expect(rests(larger)).toEqual(['0', ...inRound])
    expect(split([selected(larger)]).map(({ item }) => 'rest' in item && item.rest)).toEqual([...set, '30'])
  })

  it('keep the rests within a superset, and the one at the end of its rounds, when another exercise joins', () => {
    const pair = grouped([exercise('A'), exercise('B')].map(selected))[0]!.item as SupersetItem
    pair.supersetExercises.forEach((member, at) => (member.supersetRest = ['15', '90'][at]!))
    const larger = grouped([pair, { ...exercise('C'), rest: '45' }].map(selected))[0]!.item as SupersetItem
    expect(larger.supersetExercises.map(({ supersetRest }) => supersetRest)).toEqual(['15', '0', '90'])
  })

  it('get another id if theirs is taken', () => {
    const random = vi.spyOn(Math, 'random').mockReturnValueOnce(0.5).mockReturnValueOnce(0.5).mockReturnValueOnce(0.25)
    const first = restItem([])
    expect([first.exerciseId, restItem([rowOf(first)]).exerciseId]).toEqual(['rest50000', 'rest25000'])
    random.mockRestore()
  })

  it('are edited on a copy', () => {
    const workout = { name: 'Pierna', description: '', exercises: [exercise('A')] }
    const draft = draftOf(workout)
    Object.assign(draft.rows[0]!.item, { target: '10' })
    expect(workoutOf(draft).exercises).toMatchObject([{ target: '10' }])
    expect(workout.exercises).toMatchObject([{ target: '' }])
  })

  it.each([
    ['12', '12'], ['', 1], ['0', 1], ['-2', 1], ['2.5', '2'], ['1e9', '100'],
  ])('store the typed count %j as %j', (typed, stored) => {
    expect(countOf(typed)).toBe(stored)
  })

  it('offer a long rest as it is, even in the short list', () => {
    expect(restChoices('480', false).slice(-2).map(({ label }) => label)).toEqual(['5 min', '8 min'])
  })
})

it('Editing a workout includes the client\'s pending workouts of the same name from that day on', () => {
  const event = {
    _id: 'edited', clientId: 'marta', type: 'workout', title: 'Pierna', date: '2026-03-10', completed: false,
    createdAt: '2026-03-01',
  } as const
  const others = [
    { ...event, _id: 'same day' },
    { ...event, _id: 'later', date: '2026-03-17' },
    { ...event, _id: 'earlier', date: '2026-03-03' },
    { ...event, _id: 'done', completed: true },
    { ...event, _id: 'other name', title: 'pierna' },
    { ...event, _id: 'other client', clientId: 'javier' },
    { ...event, _id: 'other type', type: 'cardio' },
  ] as const
  expect(laterNamesakes(event, [event, ...others]).map(({ _id }) => _id)).toEqual(['same day', 'later'])
})
