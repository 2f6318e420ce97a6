import type { Food, Meal, MealFood, Nutrients, NutritionPlan, ValuesPlan } from '@/collections/nutrition'

/** Calculates the figures of a nutrition plan, in the same way on every screen, on paper and on the server. */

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

/** Returns a stored figure as a number. A missing, empty or unreadable one counts as 0. */
export const amountOf = (figure: Figure): number => finite(Number(figure))

export const foodsOf = ({ meals }: Meals): MealFood[] => meals.flatMap(({ foodInTheMeal }) => foodInTheMeal)

/** Returns a food as it is added to a meal: 100 g of it, with its own values. */
export function portionOf(food: Food): MealFood {
  const { energy, fat, carbs, protein, fiber } = food
  return { ...food, valuesQuantity: { quantity: 100, energy, fat, carbs, protein, fiber } }
}

/** Returns the nutrients in `quantity` grams of a food, as texts with two decimals. Missing fibre stays missing. */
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

/** Returns the plan with the totals of its foods, and with the energy of its targets. */
export const recalculateValuesPlan = <Plan extends Figures>(plan: Plan): Plan =>
  recalculateValuesTarget({ ...plan, valuesPlan: totalsOf(plan) })

export const noTotals = { currentEnergy: 0, currentFat: 0, currentCarbs: 0, currentProtein: 0, currentFiber: 0 }

/** Returns the plan with all calculated figures. If it never had a food, its totals stay 0, and not "0.00". */
export const refigured = <Plan extends Figures>(plan: Plan): Plan =>
  (plan.valuesPlan.currentEnergy === 0 && !foodsOf(plan).length
    ? recalculateValuesTarget({ ...plan, valuesPlan: noTotals })
    : recalculateValuesPlan(plan))

/** Returns the plan with the energy that follows from its targets. Fibre does not count. */
export function recalculateValuesTarget<Plan extends Figures>(plan: Plan): Plan {
  const { fat, carbs, protein } = plan.valuesTarget
  const energy = Math.round(kcalPerGram.fat * fat + kcalPerGram.carbs * carbs + kcalPerGram.protein * protein)
  return { ...plan, valuesTarget: { ...plan.valuesTarget, energy } }
}

/** Returns the whole per cent of `energy` that these grams of a macronutrient supply. It is 0 without any energy. */
export const macroShare = (macro: Macro, grams: Figure, energy: Figure): number =>
  finite(Math.round(amountOf(grams) * kcalPerGram[macro] / amountOf(energy) * 100))

/** Returns the per cent of a target that is reached. For a target of 0 it is 0 if the total is 0, and else infinite. */
export const reached = (total: Figure, target: number): number => 100 * amountOf(total) / target || 0

const gaugeColors = { fat: '#FF9971', protein: '#A1FFA3', carbs: '#70d1fe' }

/** Returns length and colour of a gauge for one of the plan's targets. It is full at 100 %, and red above. */
export function macroGauge({ valuesPlan, valuesTarget }: Figures, macro: Macro) {
  const percentage = reached(valuesPlan[totalNames[macro]], valuesTarget[macro])
  return {
    percentage: Math.max(0, Math.min(percentage, 100)),
    color: percentage > 100 ? '#ff0000' : gaugeColors[macro],
  }
}

/** Returns the position of a meal. Its id may come from the screen as text. */
export function searchMealPosition(mealId: number | string, meals: readonly Pick<Meal, 'mealId'>[]) {
  const position = meals.findIndex((meal) => meal.mealId === Number(mealId))
  return position < 0 ? undefined : position
}

/** Rounds a product of decimals, to remove the errors of binary fractions in its last digits. */
const exact = (product: number) => Number(product.toPrecision(14))

/** Returns each generic food in the plan, every time it occurs, with the grams of its options that can replace it. */
export const equivalencesOf = (plan: Meals) =>
  foodsOf(plan).filter(({ type }) => type === 'generic').map(({ name, options, valuesQuantity: { quantity } }) => ({
    name,
    quantity,
    options: (options ?? []).map(({ optionName, optionValue }) =>
      ({ optionName, grams: exact(amountOf(optionValue) * (amountOf(quantity) / 100)) })),
  }))
