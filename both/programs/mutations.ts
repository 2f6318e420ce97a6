import type { Program, ProgramTask } from '@/collections/programs'
import { type Content, library } from '../library'
import type { MutationContext } from '../platform/mutation'
import { expectWebLink } from '../rules'
import { picturesOf } from '../training/items'

type Written = Content<Program>

const tasksOf = ({ program }: Partial<Written>): ProgramTask[] =>
  program?.weeks.flatMap(({ weekDays }) => weekDays.flatMap(({ dayTasks }) => dayTasks)) ?? []

const programs = library<Program>((db) => db.programs, {
  use: 'exercisePhoto',
  picturesOf: (program) =>
    tasksOf(program).flatMap((task) => (task.type === 'workout' ? picturesOf(task.workout.exercises) : [])),
})

function checked<Given extends Partial<Written>>(program: Given): Given {
  for (const task of tasksOf(program)) if (task.type === 'liveSession') expectWebLink(task.session.joinURL)
  return program
}

export const mutations = {
  addProgramPrivate: async (context: MutationContext, program: Written) => programs.add(context, checked(program)),
  updateProgram: async (context: MutationContext, program: Partial<Written>, id: string, opened?: string) =>
    programs.update(context, checked(program), id, opened),
  duplicateProgramWorkout: programs.copy,
  removeProgram: programs.withdraw,
}
