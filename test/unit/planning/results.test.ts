import { expect, test } from 'vitest'
import { withWords } from '@/both/planning/results'
import { recordedSets } from '@/both/training/items'
import { activityFigures } from '@/client/korvanaViews/common/results/activityFigures'
import { resultTime } from '@/client/korvanaViews/common/results/results'

test.each([
  [{ hours: '', minutes: '45', seconds: '7' }, '00:45:07'],
  [{ hours: '1', minutes: '120' }, '01:120:00'],
  [{ hours: '', minutes: '', seconds: '' }, undefined],
])('The time %o is written as %s', (time, text) => {
  expect(resultTime(time)).toBe(text)
})

test.each([
  ['left alone', 'Bien', 'Bien', 'Dura', 'Dura'],
  ['changed here', 'Bien', 'Dura', 'Bien', 'Dura'],
  ['emptied here', 'Bien', '', 'Bien', ''],
  ['written on both', '', 'Dura', 'Gran día', 'Gran día\nDura'],
  ['emptied here and changed there', 'Bien', '', 'Dura', 'Dura'],
  ['put together already', '', 'Dura', 'Gran día\nDura', 'Gran día\nDura'],
])('A comment that is %s is merged: it was "%s", here "%s" and elsewhere "%s"', (_, was, here, elsewhere, expected) => {
  const words = (comments: string, rpe?: string) => ({ comments, rpe })
  expect(withWords(words(elsewhere, '7'), words(here), words(was))).toEqual(words(expected, '7'))
})

test('A set counts as logged if it has repetitions or a weight', () => {
  const sets = [{ reps: '10', weight: '' }, { reps: '', weight: '' }, { reps: '', weight: '0' }]
  expect(recordedSets({ sets })).toEqual([sets[0], sets[2]])
  expect(recordedSets({})).toEqual([])
})

test.each([
  [{ timeSecond: '40' }, []],
  [{ timeHour: '1', timeMinute: '30', distance: '' }, ['1 h 30 min']],
  [{ distance: '5.2', calories: '300', timeMinute: '25', timeSecond: '3' }, ['5,2 Km', '300 Cal', '25 min 3 sec']],
])('The activity %o is shown as %o', (payload, values) => {
  expect(activityFigures(payload, ' ').map(({ value }) => value)).toEqual(values)
})
