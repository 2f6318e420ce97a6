import type { Food, Meal, MealFood, Nutrients, NutritionPlan, ValuesPlan } from '@/collections/nutrition'

/** The arithmetic of a nutrition plan, the same on every screen, on paper and on the server. */

export type Macro = 'protein' | 'carbs' | 'fat'
type Figure = number | string | undefined
type Meals = Pick<NutritionPlan, 'meals'>

const kcalPerGram = { protein: 4, carbs: 4, fat: 9 }

export const totalNames = {
  energy: 'currentEnergy',
  protein: 'currentProtein',
  carbs: 'currentCarbs',
  fat: 'currentFat',
  fiber: 'currentFiber',
} as const

const finite = (number: number) => (Number.isFinite(number) ? number : 0)

/** A stored number or text. What is missing, empty or unreadable counts as 0. */
export const amountOf = (figure: Figure): number => finite(Number(figure))

export const foodsOf = ({ meals }: Meals): MealFood[] => meals.flatMap(({ foodInTheMeal }) => foodInTheMeal)

/** A food as it enters a meal: 100 g of it, with its own values. */
export function portionOf(food: Food): MealFood {
  const { energy, fat, carbs, protein, fiber } = food
  return { ...food, valuesQuantity: { quantity: 100, energy, fat, carbs, protein, fiber } }
}

/** What so many grams of a food hold, as texts with two decimals. A food without fibre stays without. */
export function valuesFor(food: Nutrients, quantity: number | string): MealFood['valuesQuantity'] {
  const scaled = (figure: Figure) => (amountOf(figure) * (amountOf(quantity) / 100)).toFixed(2)
  return {
    quantity,
    energy: scaled(food.energy),
    fat: scaled(food.fat),
    carbs: scaled(food.carbs),
    protein: scaled(food.protein),
    fiber: food.fiber && scaled(food.fiber),
  }
}

export function totalsOf(plan: Meals): ValuesPlan {
  const foods = foodsOf(plan)
  const total = (nutrient: keyof Nutrients) =>
    foods.reduce((sum, { valuesQuantity }) => sum + amountOf(valuesQuantity[nutrient]), 0).toFixed(2)
  return {
    currentEnergy: total('energy'),
    currentFat: total('fat'),
    currentCarbs: total('carbs'),
    currentProtein: total('protein'),
    currentFiber: total('fiber'),
  }
}

export type Figures = Pick<NutritionPlan, 'meals' | 'valuesPlan' | 'valuesTarget'>

/** The plan with the totals of its foods, and with the energy of its targets. */
export const recalculateValuesPlan = <Plan extends Figures>(plan: Plan): Plan =>
  recalculateValuesTarget({ ...plan, valuesPlan: totalsOf(plan) })

export const noTotals = { currentEnergy: 0, currentFat: 0, currentCarbs: 0, currentProtein: 0, currentFiber: 0 }

/** The plan with all that follows from it. One that has never held a food keeps the plain zeros of a new plan. */
export const refigured = <Plan extends Figures>(plan: Plan): Plan =>
  (plan.valuesPlan.currentEnergy === 0 && !foodsOf(plan).length
    ? recalculateValuesTarget({ ...plan, valuesPlan: noTotals })
    : recalculateValuesPlan(plan))

/** The plan with the energy that its targets give; fibre does not count. */
export function recalculateValuesTarget<Plan extends Figures>(plan: Plan): Plan {
  const { fat, carbs, protein } = plan.valuesTarget
  const energy = Math.round(kcalPerGram.fat * fat + kcalPerGram.carbs * carbs + kcalPerGram.protein * protein)
  return { ...plan, valuesTarget: { ...plan.valuesTarget, energy } }
}

/** The whole per cent of an energy that so many grams of a macronutrient supply; 0 where there is no energy. */
export const macroShare = (macro: Macro, grams: Figure, energy: Figure): number =>
  finite(Math.round(amountOf(grams) * kcalPerGram[macro] / amountOf(energy) * 100))

/** The per cent of a target that is reached. Nothing of a target of 0 is none, something of it is more than all. */
export const reached = (total: Figure, target: number): number => 100 * amountOf(total) / target || 0

const gaugeColors = { fat: '#FF9971', protein: '#A1FFA3', carbs: '#70d1fe' }

/** How far the plan fills one of its targets: a gauge is full at 100 % and red above. */
export function macroGauge({ valuesPlan, valuesTarget }: Figures, macro: Macro) {
  const percentage = reached(valuesPlan[totalNames[macro]], valuesTarget[macro])
  return {
    percentage: Math.max(0, Math.min(percentage, 100)),
    color: percentage > 100 ? '#ff0000' : gaugeColors[macro],
  }
}

/** The position of a meal, whose id may come from the screen as text. */
export function searchMealPosition(mealId: number | string, meals: readonly Pick<Meal, 'mealId'>[]) {
  const position = meals.findIndex((meal) => meal.mealId === Number(mealId))
  return position < 0 ? undefined : position
}

/** A product of typed decimals, without the noise that binary fractions leave in its last digits. */
const exact = (product: number) => Number(product.toPrecision(14))

/** For each time that a generic food stands in the plan, the grams of its options that replace its quantity. */
export const equivalencesOf = (plan: Meals) =>
  foodsOf(plan).filter(({ type }) => type === 'generic').map(({ name, options, valuesQuantity: { quantity } }) => ({
    name,
    quantity,
    options: (options ?? []).map(({ optionName, optionValue }) =>
      ({ optionName, grams: exact(amountOf(optionValue) * (amountOf(quantity) / 100)) })),
  }))
