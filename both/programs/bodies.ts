import type { Program } from '@/collections/programs'
import { library } from '../library'
import { picturesOf } from '../training/items'

const programs = library<Program>((db) => db.programs, {
  use: 'exercisePhoto',
  picturesOf: ({ program }) =>
    program?.weeks
      .flatMap(({ weekDays }) => weekDays.flatMap(({ dayTasks }) => dayTasks))
      .flatMap((task) => (task.type === 'workout' ? picturesOf(task.workout.exercises) : [])),
})

export const bodies = {
  addProgramPrivate: programs.add,
  updateProgram: programs.update,
  duplicateProgramWorkout: programs.copy,
  removeProgram: programs.remove,
}
