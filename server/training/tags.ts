import { usable } from '@/both/library'
import { containingAny } from '@/both/platform/selector'
import { catalogueTags } from '@/both/training/tags'
import { id, optional } from '@/server/platform/arguments'
import { type Context, expectOwn, method } from '@/server/platform/declare'

/** Tags by which trainers filter exercises: those of the exercises that they may use. */

export const tagMethods = {
  /** Stores the exercise tags of a new trainer. */
  settingTagsExercises: method('trainer', [optional(id)], async ({ db, caller }, professionalId) => {
    expectOwn(professionalId, caller.trainerId)
    const inUse = (await db.exercises.find(usable(caller), ['tags'])).flatMap(({ tags }) => tags ?? [])
    await db.professionals.update(caller.trainerId, (trainer) => {
      trainer.exerciseTags = [...new Set([...(trainer.exerciseTags ?? []), ...catalogueTags, ...inUse])]
    })
  }),
}

/** Updates the tags of the whole team after an exercise has gained or lost some. Only those in use are offered. */
export async function reviewTags({ db, caller, lock }: Context<'trainer'>, tags: string[]): Promise<void> {
  const changed = tags.filter((tag) => !catalogueTags.some((always) => always === tag))
  if (!changed.length) return
  await lock(`exercise tags ${caller.teamId}`)
  const carrying = await db.exercises.find({ ...usable(caller), tags: containingAny(changed) }, ['tags'])
  const inUse = new Set(carrying.flatMap((exercise) => exercise.tags))
  const team = { anyOf: [{ _id: caller.teamId }, { 'subscriptionData.teamProfessional': caller.teamId }] }
  for (const { _id } of await db.professionals.find(team, ['userId'])) {
    await db.professionals.update(_id, (trainer) => {
      const offered = new Set([...(trainer.exerciseTags ?? catalogueTags), ...changed])
      trainer.exerciseTags = [...offered].filter((tag) => inUse.has(tag) || !changed.includes(tag))
    })
  }
}
