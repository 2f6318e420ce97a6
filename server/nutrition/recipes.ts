import { z } from 'zod'
import { type Content, library, usable } from '@/both/library'
import { Refusal, type Trainee, type Trainer } from '@/both/platform/caller'
import { missing, not, oneOf, searching, type Selector } from '@/both/platform/selector'
import { expectWebLink } from '@/both/rules'
import type { Recipe } from '@/collections/nutrition'
import { followArchived } from '@/server/clients/shared/archived'
import {
  description, flag, id, itemName, lastSeen, optional, shapeOf, tags, text, videoUrl,
} from '@/server/platform/arguments'
import { method, publication, type PublicationContext } from '@/server/platform/declare'
import { pictures } from '@/server/platform/files/methods'
import { query } from '@/server/platform/live/liveQuery'
import { runMutation } from '@/server/platform/mutations'

/** The recipes of a team, which are also the recipe book of its clients. */

const recipes = library<Recipe>((db) => db.recipes, { use: 'recipePhoto', picturesOf: ({ images }) => images })

const recipe = shapeOf<Content<Recipe>>()({
  name: itemName,
  description,
  tags: tags.transform((given) => [...new Set(given)]),
  url: z.union([videoUrl, z.literal(false)]),
  images: z.union([z.array(id).max(3), z.literal(false)]),
})

function checked(given: Content<Recipe>): Content<Recipe> {
  if (!given.name.trim()) throw new Refusal('La receta necesita un nombre.')
  expectWebLink(given.url)
  return given
}

export const recipeMethods = {
  /** Returns the id of the new recipe. */
  addRecipePrivate: method('trainer', [recipe], (context, given) => runMutation(context, recipes.add, checked(given))),

  updateRecipe: method('trainer', [recipe, id, lastSeen(recipe.partial())], (context, given, recipeId, known) =>
    runMutation(context, recipes.update, checked(given), recipeId, known)),

  removeRecipe: method('trainer', [id], (context, recipeId) => runMutation(context, recipes.withdraw, recipeId)),
}

/** Selects the recipes that the caller may read. An archived client may read none. */
async function readable(
  caller: Trainer | Trainee,
  follow: PublicationContext['follow'],
): Promise<Selector<Recipe> | undefined> {
  if (caller.kind === 'trainer') return usable(caller)
  return (await followArchived(caller, follow)) ? undefined : { team: caller.teamId, removed: not(true) }
}

export const recipePublications = {
  allRecipes: publication('trainer', [text(500), flag], ({ caller }, keyword, withCatalogue) => [
    query('recipes', { ...usable(caller, withCatalogue), name: searching(keyword) }),
  ]),

  recipeById: publication('trainer', [id], ({ caller }, _id) => [query('recipes', { ...usable(caller), _id })]),

  recipesClient: publication('client', [optional(id)], async ({ caller, follow }, accountId) => {
    const book = accountId === caller.accountId && await readable(caller, follow)
    return book ? [query('recipes', book, ['name', 'description', 'tags', 'url', 'images'])] : []
  }),

  allRecipesImages: publication('member', [], async ({ caller, follow }) => {
    const book = await readable(caller, follow)
    const found = book ? await follow(query('recipes', book, ['images'])) : []
    const ids = found.flatMap(({ images }) => images || [])
    // Photos of the shared catalogue belong to no team.
    const anyOf = [{ 'meta.team': caller.teamId }, { 'meta.team': missing }]
    return ids.length ? [pictures({ '_id': oneOf(ids), 'meta.type': 'recipePhoto', anyOf })] : []
  }),
}
