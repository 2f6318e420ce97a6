import { z } from 'zod'
import { type Content, library, usable } from '@/both/library'
import { Refusal } from '@/both/platform/caller'
import { searching, tagged } from '@/both/platform/selector'
import { expectWebLink } from '@/both/rules'
import { asTags } from '@/both/training/tags'
import type { Exercise } from '@/collections/workouts'
import {
  count, description, flag, id, itemName, lastSeen, optional, shapeOf, tags, text,
} from '@/server/platform/arguments'
import { type Context, method, publication } from '@/server/platform/declare'
import { pictures } from '@/server/platform/files/methods'
import { query } from '@/server/platform/live/liveQuery'
import { runMutation } from '@/server/platform/mutations'
import { media } from './shared/shapes'
import { reviewTags } from './tags'

/** The exercises of a team's library, and those of the shared catalogue beside them. */

const exercises = library<Exercise>((db) => db.exercises, { use: 'exercisePhoto', picturesOf: ({ images }) => images })

const exercise = shapeOf<Content<Exercise>>()({
  name: itemName,
  description,
  tags: tags.transform(asTags),
  url: media.url,
  images: z.union([z.array(id).max(3), z.literal(false)]),
})

function check({ name, url }: Content<Exercise>): void {
  if (!name.trim()) throw new Refusal('El ejercicio necesita un nombre.')
  expectWebLink(url)
}

const tagsOf = async ({ db }: Context<'trainer'>, exerciseId: string) =>
  (await db.exercises.get(exerciseId, ['tags']))?.tags ?? []

export const exerciseMethods = {
  /** Returns the id of the new exercise. */
  addExercisePrivate: method('trainer', [exercise], async (context, given) => {
    check(given)
    const exerciseId = await runMutation(context, exercises.add, given)
    await reviewTags(context, given.tags)
    return exerciseId
  }),

  /** Changes an exercise. The changed tags that a page may send are ignored, since the stored exercise tells them. */
  updateExercise: method(
    'trainer',
    [exercise, id, optional(tags), lastSeen(exercise.partial())],
    async (context, given, exerciseId, _changedTags, known) => {
      check(given)
      const former = await tagsOf(context, exerciseId)
      await runMutation(context, exercises.update, given, exerciseId, known)
      const present = await tagsOf(context, exerciseId)
      const hasChanged = (tag: string) => former.includes(tag) !== present.includes(tag)
      await reviewTags(context, [...present, ...former].filter(hasChanged))
    },
  ),

  removeExercise: method('trainer', [id], async (context, exerciseId) => {
    await runMutation(context, exercises.remove, exerciseId)
    await reviewTags(context, await tagsOf(context, exerciseId))
  }),
}

const longestList = 5000

export const exercisePublications = {
  /** The first exercises by name. */
  allExercises: publication(
    'trainer',
    [count, text(500), flag, tags, z.enum(['and', 'or'])],
    ({ caller }, limit, keyword, withCatalogue, chosen, combination) => {
      const found = { name: searching(keyword), tags: tagged(asTags(chosen), combination) }
      const cut = { order: 'name', limit: Math.min(limit, longestList) } as const
      return limit ? [query('exercises', { ...usable(caller, withCatalogue), ...found }, undefined, cut)] : []
    },
  ),

  exerciseById: publication('trainer', [id], ({ caller }, _id) => [query('exercises', { ...usable(caller), _id })]),

  allExercisesImages: publication('member', [], ({ caller }) => [
    pictures({ 'meta.team': caller.teamId, 'meta.type': 'exercisePhoto' }),
  ]),
}
