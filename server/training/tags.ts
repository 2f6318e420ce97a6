import { id, optional } from '@/server/platform/arguments'
import { expectOwn, method } from '@/server/platform/declare'

/** What trainers usually sort exercises by, also where the shared catalogue is still empty. */
const usualTags = ['Pierna', 'Glúteo', 'Pecho', 'Espalda', 'Hombro', 'Bíceps', 'Tríceps', 'Core', 'Cardio', 'Movilidad']

export const tagMethods = {
  /** Gives a new trainer the tags by which exercises are found. */
  settingTagsExercises: method('trainer', [optional(id)], async (context, professionalId) => {
    expectOwn(professionalId, context.caller.trainerId)
    const catalogue = await context.db.exercises.find({ public: true, removed: false })
    const tags = catalogue.flatMap((exercise) => exercise.tags ?? [])
    await context.db.professionals.update(context.caller.trainerId, (trainer) => {
      trainer.exerciseTags = [...new Set([...(trainer.exerciseTags ?? []), ...usualTags, ...tags])]
    })
  }),
}
