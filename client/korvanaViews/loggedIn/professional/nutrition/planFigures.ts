import type { Nutrients, NutritionPlan } from '@/collections/nutrition'
import { nutritionState } from './state'

/** The figures that follow from a nutrition plan's foods and targets while a trainer edits it. */

/** Writes the totals of the plan's foods, then what follows from its targets. */
export function recalculateValuesPlan(plan: NutritionPlan): void {
  const foods = plan.meals.flatMap((meal) => meal.foodInTheMeal)
  const total = (nutrient: keyof Nutrients) =>
    foods.reduce((sum, food) => sum + (Number(food.valuesQuantity[nutrient]) || 0), 0).toFixed(2)
  plan.valuesPlan = {
    currentEnergy: total('energy'),
    currentFat: total('fat'),
    currentCarbs: total('carbs'),
    currentProtein: total('protein'),
    currentFiber: total('fiber'),
  }
  recalculateValuesTarget(plan)
}

/** Writes the energy that the plan's targets give and shows the plan in the editor. */
export function recalculateValuesTarget(plan: NutritionPlan): void {
  const { fat, carbs, protein } = plan.valuesTarget
  plan.valuesTarget.energy = Math.round(9 * fat + 4 * carbs + 4 * protein)
  nutritionState.currentNutritionPlan = plan
}

const GAUGES = {
  fat: { total: 'currentFat', color: '#FF9971' },
  protein: { total: 'currentProtein', color: '#A1FFA3' },
  carbs: { total: 'currentCarbs', color: '#70d1fe' },
} as const

/** How far the plan fills one of its targets: a gauge is full at 100 % and red above. */
export function macroGauge(plan: NutritionPlan, macro: keyof typeof GAUGES) {
  const { total, color } = GAUGES[macro]
  // Nothing of a target of 0 is no number, something of it is more than all.
  const percentage = 100 * Number(plan.valuesPlan[total]) / plan.valuesTarget[macro] || 0
  return { percentage: Math.min(percentage, 100), color: percentage > 100 ? '#ff0000' : color }
}

/** The position of a meal, whose id may come from the screen as text. */
export function searchMealPosition(mealId: number | string, meals: readonly { mealId: number }[]): number | undefined {
  const position = meals.findIndex((meal) => meal.mealId === Number(mealId))
  return position < 0 ? undefined : position
}
