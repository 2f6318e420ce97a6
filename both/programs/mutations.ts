import type { Program } from '@/collections/programs'
import { type Content, library } from '../library'
import type { MutationContext } from '../platform/mutation'
import { expectWebLink } from '../rules'
import { picturesOf } from '../training/items'
import { programCover, tasksOf, workoutsOf } from './tasks'

type Written = Content<Program>

const programs = library<Program>((db) => db.programs, {
  use: 'exercisePhoto',
  picturesOf: ({ program }) => program && workoutsOf(program).flatMap(({ exercises }) => picturesOf(exercises)),
  coverOf: ({ program }) => program && programCover(program),
})

function checked<Given extends Partial<Written>>(written: Given): Given {
  for (const task of written.program ? tasksOf(written.program) : []) {
    if (task.type === 'liveSession') expectWebLink(task.session.joinURL)
  }
  return written
}

export const mutations = {
  addProgramPrivate: async (context: MutationContext, program: Written) => programs.add(context, checked(program)),
  updateProgram: async (context: MutationContext, program: Partial<Written>, id: string, opened?: string) =>
    programs.update(context, checked(program), id, opened),
  duplicateProgramWorkout: programs.copy,
  removeProgram: programs.withdraw,
}
