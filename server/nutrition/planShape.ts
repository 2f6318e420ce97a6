import { z } from 'zod'
import type { Content } from '@/both/library'
import { isUpTo, mostFoodsInMeal, mostGrams, mostMeals, mostPer100g, mostTarget } from '@/both/nutrition/bounds'
import { foodTypes, longestOption, mostOptions } from '@/both/nutrition/foodRules'
import { noTotals, portionOf, valuesFor } from '@/both/nutrition/planFigures'
import { Refusal } from '@/both/platform/caller'
import type { Food, FoodOption, Meal, MealFood, NutritionPlan, ValuesTarget } from '@/collections/nutrition'
import { description, id, itemName, optional, readFrom, shapeOf, text } from '@/server/platform/arguments'

/** A nutrition plan as pages send it, and as it is stored. The server itself adds the owner and the totals. */

const figure = z.union([z.number(), text(30)])

const equivalence = shapeOf<FoodOption>()({ optionName: text(longestOption), optionValue: text(30) })
export const equivalences = z.array(equivalence).max(mostOptions)

const entry = shapeOf<Content<Food>>()({
  name: itemName,
  type: z.enum(foodTypes),
  energy: figure, fat: figure, carbs: figure, protein: figure, fiber: optional(figure),
  otherNames: optional(text(500)),
  options: optional(equivalences),
}).extend({
  _id: id,
  valuesQuantity: readFrom<MealFood['valuesQuantity']>()(z.object({ quantity: figure })),
})

const meal = shapeOf<Omit<Meal, 'foodInTheMeal'>>()({
  mealId: z.number().int(),
  mealName: itemName,
  mealDescription: optional(description),
}).extend({ foodInTheMeal: z.array(readFrom<MealFood>()(entry)).max(mostFoodsInMeal) })

type Texts = Omit<Content<NutritionPlan>, 'valuesTarget' | 'valuesPlan' | 'meals' | 'outline'>

export const writtenPlan = shapeOf<Texts>()({
  name: itemName,
  description,
}).extend({
  valuesTarget: readFrom<ValuesTarget>()(shapeOf<Omit<ValuesTarget, 'energy'>>()({
    fat: z.number(), carbs: z.number(), protein: z.number(), fiber: z.number(),
  })),
  valuesPlan: readFrom<NutritionPlan['valuesPlan']>()(z.object({ currentEnergy: figure })),
  meals: z.array(meal).max(mostMeals),
})

export function settled({ valuesTarget, valuesPlan, meals, ...written }: z.output<typeof writtenPlan>) {
  if (!written.name) throw new Refusal('El nombre está vacío')
  if (!Object.values(valuesTarget).every((grams) => Number.isInteger(grams) && isUpTo(mostTarget, grams))) {
    throw new Refusal(`Los objetivos tienen que ser gramos enteros entre 0 y ${mostTarget}.`)
  }
  return {
    ...written,
    valuesTarget: { ...valuesTarget, energy: 0 },
    valuesPlan: { ...noTotals, ...valuesPlan },
    meals: meals.map((each) => ({ ...each, foodInTheMeal: each.foodInTheMeal.map(weighed) })),
  }
}

const nutrients = ['energy', 'fat', 'carbs', 'protein', 'fiber'] as const

function weighed({ valuesQuantity: { quantity }, ...food }: z.output<typeof entry>): MealFood {
  if (!isUpTo(mostGrams, quantity)) {
    throw new Refusal(`La cantidad de «${food.name}» tiene que estar entre 0 y ${mostGrams.toLocaleString('es')} g.`)
  }
  const isPossible = nutrients.every((nutrient) => isUpTo(mostPer100g[nutrient], food[nutrient]))
    && (food.options ?? []).every(({ optionValue }) => isUpTo(mostGrams, optionValue))
  if (!isPossible) throw new Refusal(`Los valores de «${food.name}» no son posibles. Quítalo del plan o corrígelo.`)
  return quantity === 100 ? portionOf(food) : { ...food, valuesQuantity: valuesFor(food, quantity) }
}
