import { z } from 'zod'
import { library, usable } from '@/both/library'
import { foodProblem, foodTypes } from '@/both/nutrition/foodRules'
import { Refusal } from '@/both/platform/caller'
import { searching } from '@/both/platform/selector'
import type { Food } from '@/collections/nutrition'
import { count, flag, id, itemName, lastSeen, optional, text } from '@/server/platform/arguments'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { runMutation } from '@/server/platform/mutations'
import { equivalences } from './planShape'

/** The foods of a team's library, and those of the shared catalogue beside them. */

const foods = library<Food>((db) => db.food)

const amount = text(30)
const foodType = z.enum(foodTypes)
const written = [itemName, amount, amount, amount, amount, amount, foodType, equivalences] as const

type Written = z.output<z.ZodTuple<typeof written, null>>

const foodOf = (...[name, energy, fat, carbs, protein, fiber, type, options]: Written) =>
  ({ name: name.trim(), energy, fat, carbs, protein, fiber, type, options })

function checked(...given: Written) {
  const food = foodOf(...given)
  const problem = foodProblem(food)
  if (problem) throw new Refusal(problem)
  return food
}

export const foodMethods = {
  /** Returns the id of the new food. */
  addFood: method('trainer', written, (context, ...given) => runMutation(context, foods.add, checked(...given))),

  updateFood: method(
    'trainer',
    [id, ...written, lastSeen(z.tuple(written).readonly())],
    (context, foodId, name, energy, fat, carbs, protein, fiber, type, options, known) => {
      const food = checked(name, energy, fat, carbs, protein, fiber, type, options)
      return runMutation(context, foods.update, food, foodId, known && foodOf(...known))
    },
  ),

  removeFood: method('trainer', [id], (context, foodId) => runMutation(context, foods.withdraw, foodId)),
}

const longestList = 5000

export const foodPublications = {
  /** The first foods of one type by name. There is no other order. */
  allFoodforTrainer: publication(
    'trainer',
    [count, text(500), flag, optional(text(50)), foodType],
    ({ caller }, limit, keyword, withCatalogue, _order, type) => {
      const found = { ...usable(caller, withCatalogue), type, name: searching(keyword) }
      return limit ? [query('food', found, undefined, { order: 'name', limit: Math.min(limit, longestList) })] : []
    },
  ),

  allFood: publication('trainer', [], ({ caller }) => [query('food', usable(caller))]),

  allFoodEditableForTrainer: publication('trainer', [], ({ caller }) => [
    query('food', { ...usable(caller, false), owner: caller.trainerId }),
  ]),
}
