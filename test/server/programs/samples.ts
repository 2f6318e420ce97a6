import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'
import { writtenWorkout } from '../training/samples'

export const program = fixture(({ insert, authored }) => {
  const weekDays = [{ dayNumber: 1, dayTasks: [{ id: 'foto', title: 'Foto', type: 'bodyPhoto' as const }] }]
  return insert('programs', { ...authored, program: { weeks: [{ weekNumber: 1, weekDays }] } })
})

async function written(own: Own) {
  const workout = await writtenWorkout(own)
  const weekDays = [{ dayNumber: 1, dayTasks: [{ id: 'tarea', title: 'Pierna', type: 'workout' as const, workout }] }]
  return { name: 'Fuerza', description: '', weeksCounter: 1, program: { weeks: [{ weekNumber: 1, weekDays }] } }
}

export const methods: MethodSamples = {
  addProgramPrivate: { by: 'trainer', args: async (own) => [await written(own)] },
  updateProgram: { by: 'trainer', args: async (own) => [await written(own), await program(own)] },
  duplicateProgramWorkout: { by: 'trainer', args: async ({ team }) => [await program(team)] },
  removeProgram: { by: 'trainer', args: async (own) => [await program(own)] },
}

export const publications: PublicationSamples = {
  allPrograms: { by: 'trainer', given: ({ team }) => program(team) },
  programById: { by: 'trainer', args: async ({ team }) => [await program(team)] },
}
