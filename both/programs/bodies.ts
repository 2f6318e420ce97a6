import type { Program } from '@/collections/programs'
import { library } from '../library'

const programs = library<Program>((db) => db.programs)

export const bodies = {
  addProgramPrivate: programs.add,
  updateProgram: programs.update,
  duplicateProgramWorkout: programs.copy,
  removeProgram: programs.remove,
}
