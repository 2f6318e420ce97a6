import { randomId } from '@/client/platform/randomId'
import type { ProgramDay, ProgramTask, ProgramWeek } from '@/collections/programs'

/**
 * Functions that change a program's weeks. They never modify the given ones, which may belong to the cache. Unchanged
 * parts stay the same objects, so that only the others of a long program are rendered again.
 */

type Weeks = readonly ProgramWeek[]

const daysInWeek = 7

/** Returns the week for an index, counted from 0, with the tasks of its days. */
function weekAt(index: number, tasks: readonly ProgramTask[][] = []): ProgramWeek {
  const weekDays = Array.from({ length: daysInWeek }, (_, position) =>
    ({ dayNumber: daysInWeek * index + position + 1, dayTasks: tasks[position] ?? [] }))
  return { weekNumber: index + 1, weekDays }
}

const tasksOf = ({ weekDays }: ProgramWeek) => weekDays.map(({ dayTasks }) => dayTasks)

/** Returns the first week of a new program, which begins with the client's measurements. */
export const firstWeeks = (): ProgramWeek[] => [
  weekAt(0, [[
    { id: randomId(), type: 'bodyStats', title: 'Métricas personales' },
    { id: randomId(), type: 'bodyPhoto', title: 'Foto de progreso' },
  ]]),
]

export const withNewWeek = (weeks: Weeks): ProgramWeek[] => [...weeks, weekAt(weeks.length)]

/** Adds a copy of the week at the end. */
export function withCopyOf(weeks: Weeks, week: ProgramWeek): ProgramWeek[] {
  const copies = tasksOf(week).map((tasks) => tasks.map((task) => ({ ...task, id: randomId() })))
  return [...weeks, weekAt(weeks.length, copies)]
}

/** Deletes a week, and renumbers the later ones. */
export const withoutWeek = (weeks: Weeks, weekNumber: number): ProgramWeek[] =>
  weeks
    .filter((week) => week.weekNumber !== weekNumber)
    .map((week, index) => (week.weekNumber === index + 1 ? week : weekAt(index, tasksOf(week))))

function withDay(weeks: Weeks, isMeant: (day: ProgramDay) => boolean, change: (tasks: ProgramTask[]) => ProgramTask[]) {
  const changed = (day: ProgramDay) => (isMeant(day) ? { ...day, dayTasks: change(day.dayTasks) } : day)
  return weeks.map((week) => (week.weekDays.some(isMeant) ? { ...week, weekDays: week.weekDays.map(changed) } : week))
}

const holds = (id: string) => (day: ProgramDay) => day.dayTasks.some((task) => task.id === id)

/** Adds tasks at the end of a day. */
export const withTasks = (weeks: Weeks, dayNumber: number, added: readonly ProgramTask[]): ProgramWeek[] =>
  withDay(weeks, (day) => day.dayNumber === dayNumber, (tasks) => [...tasks, ...added])

/** Replaces the task with the same id. */
export const withChangedTask = (weeks: Weeks, changed: ProgramTask): ProgramWeek[] =>
  withDay(weeks, holds(changed.id), (tasks) => tasks.map((task) => (task.id === changed.id ? changed : task)))

export const withoutTask = (weeks: Weeks, id: string): ProgramWeek[] =>
  withDay(weeks, holds(id), (tasks) => tasks.filter((task) => task.id !== id))
