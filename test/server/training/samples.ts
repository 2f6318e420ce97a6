import { exercisePhoto } from '../files/samples'
import { fixture, type MethodSamples, type Own, type PublicationSamples } from '../rights/sample'

export const workout = fixture(({ insert, authored }) => insert('workouts', { ...authored, exercises: [] }))

/** Returns a workout as a page sends it, with a picture of the team wherever it can have one. */
export async function writtenWorkout({ team }: Own) {
  const images = [await exercisePhoto(team)]
  const item = { exerciseId: 'sentadilla', status: 'pending' as const }
  const simple = {
    ...item, type: 'simple' as const, name_provisional: 'Sentadilla', url_provisional: '', images_provisional: images,
    sets: 3, target: '', rest: '60',
  }
  const member = {
    supersetExerciseId: 'zancada', supersetName_provisional: 'Zancada', supersetUrl_provisional: '',
    supersetImages_provisional: images, supersetTarget: '', supersetRest: '60',
  }
  const superset = { ...item, type: 'superset' as const, rounds: 3, supersetExercises: [member] }
  return { name: 'Pierna', description: '', exercises: [simple, superset] }
}

const exercise = fixture(({ insert, authored }) => insert('exercises', { ...authored, tags: [] }))

const writtenExercise = async ({ team }: Own) =>
  ({ name: 'Salto', description: '', tags: ['comba'], url: false as const, images: [await exercisePhoto(team)] })

export const methods: MethodSamples = {
  getExerciseHistory: {
    by: 'client',
    args: async ({ team }) => [await exercise(team)],
    ignores: 'The id only chooses among the caller\'s own results',
  },
  addExercisePrivate: { by: 'trainer', args: async (own) => [await writtenExercise(own)] },
  updateExercise: { by: 'trainer', args: async (own) => [await writtenExercise(own), await exercise(own)] },
  removeExercise: { by: 'trainer', args: async (own) => [await exercise(own)] },
  addWorkoutPrivate: { by: 'trainer', args: async (own) => [await writtenWorkout(own)] },
  duplicateWorkout: { by: 'trainer', args: async ({ team }) => [await workout(team)] },
  updateWorkout: { by: 'trainer', args: async (own) => [await writtenWorkout(own), await workout(own)] },
  removeWorkout: { by: 'trainer', args: async (own) => [await workout(own)] },
  settingTagsExercises: { by: 'trainer', args: ({ me }) => [me.id] },
  sendPrint: {
    by: 'member',
    async args({ db, owner, client, trainer }) {
      await db.professionals.update(owner.id, (team) => {
        team.preferences = { ...team.preferences, print: { workout: true, nutriPlan: true } }
      })
      return [client.id, trainer.id, '<p>Sentadilla</p>', 'Pierna']
    },
  },
}

export const publications: PublicationSamples = {
  allExercises: { by: 'trainer', given: ({ team }) => exercise(team), args: () => [24, '', true, [], 'or'] },
  exerciseById: { by: 'trainer', args: async ({ team }) => [await exercise(team)] },
  allExercisesImages: { by: 'member', given: ({ team }) => exercisePhoto(team) },
  allWorkouts: { by: 'trainer', given: ({ team }) => workout(team) },
  workoutById: { by: 'trainer', args: async ({ team }) => [await workout(team)] },
}
