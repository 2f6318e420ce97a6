import type { Program, ProgramTask } from '@/collections/programs'
import type { WorkoutCopy } from '@/collections/workouts'
import { isWork } from '../training/items'
import { coverOf } from '../training/media'

export const tasksOf = ({ weeks }: Program['program']): ProgramTask[] =>
  weeks.flatMap(({ weekDays }) => weekDays.flatMap(({ dayTasks }) => dayTasks))

export const workoutsOf = (program: Program['program']): WorkoutCopy[] =>
  tasksOf(program).flatMap((task) => (task.type === 'workout' ? [task.workout] : []))

/** Returns the pictures of a program for lists: those of the first exercise in each workout. */
export const programCover = (program: Program['program']) =>
  coverOf(workoutsOf(program).flatMap(({ exercises }) => exercises.find(isWork) ?? []))
