import { expect, it } from 'vitest'
import {
  firstWeeks, withChangedTask, withCopyOf, withNewWeek, withoutTask, withoutWeek, withTasks,
} from '@/client/korvanaViews/loggedIn/professional/programs/weeks'
import type { ProgramTask, ProgramWeek } from '@/collections/programs'

const task = (title: string, id = title): ProgramTask => ({ id, title, type: 'bodyStats' })
const days = (weeks: ProgramWeek[]) => weeks.flatMap(({ weekDays }) => weekDays)
const plan = (weeks: ProgramWeek[]) =>
  days(weeks).flatMap(({ dayNumber, dayTasks }) => dayTasks.map(({ title }) => `${dayNumber} ${title}`)).join(', ')

const three = [7, 8, 15].reduce(
  (weeks, day) => withTasks(weeks, day, [task(`t${day}`)]),
  withNewWeek(withNewWeek(withNewWeek([]))),
)
const copied = withCopyOf(three, three[0]!)

it.each([
  ['a new program', firstWeeks(), 1, '1 Métricas personales, 1 Foto de progreso'],
  ['tasks at the edges of weeks', three, 3, '7 t7, 8 t8, 15 t15'],
  ['more tasks', withTasks(three, 8, [task('a'), task('b')]), 3, '7 t7, 8 t8, 8 a, 8 b, 15 t15'],
  ['a copied week', copied, 4, '7 t7, 8 t8, 15 t15, 28 t7'],
  ['a copy outlives its source', withoutTask(copied, 't7'), 4, '8 t8, 15 t15, 28 t7'],
  ['and is not changed with it', withChangedTask(copied, task('otra', 't7')), 4, '7 otra, 8 t8, 15 t15, 28 t7'],
  ['without the first week', withoutWeek(three, 1), 2, '1 t8, 8 t15'],
  ['without the middle one', withoutWeek(three, 2), 2, '7 t7, 8 t15'],
  ['without the only one', withoutWeek(firstWeeks(), 1), 0, ''],
])('The weeks and tasks of a program are right: %s', (_, weeks, count, tasks) => {
  const upTo = (length: number) => Array.from({ length }, (__, index) => index + 1)
  expect(plan(weeks)).toBe(tasks)
  expect(weeks.map(({ weekNumber }) => weekNumber)).toEqual(upTo(count))
  expect(days(weeks).map(({ dayNumber }) => dayNumber)).toEqual(upTo(7 * count))
})
