import { noTotals } from '@/both/nutrition/planFigures'
import type { Meal, NutritionPlan } from '@/collections/nutrition'

/** The editor's copy of a plan. It has no id, because another tab may begin with the same draft. */
type PlanDraft = Omit<NutritionPlan, '_id'>

export const newMeal = (mealsBefore: number): Meal => ({
  mealId: Math.floor(Math.random() * 1_000_000_000),
  mealName: `Comida ${mealsBefore + 1}`,
  mealDescription: '',
  foodInTheMeal: [],
})

/** True if the meal still has its proposed name, which the first typed text replaces. */
export const isUnnamed = ({ mealName }: Meal): boolean => /^Comida \d+$/.test(mealName)

export const newPlanId = () => `plan${Date.now()}`

export const newPlan = (): PlanDraft => ({
  name: '',
  description: '',
  valuesTarget: { fat: 0, carbs: 0, protein: 0, fiber: 0, energy: 0 },
  valuesPlan: noTotals,
  meals: [newMeal(0)],
})

export const copyOf = ({ _id, ...plan }: NutritionPlan): PlanDraft => ({
  ...plan,
  valuesTarget: { ...plan.valuesTarget },
  meals: plan.meals.map((meal) =>
    ({ mealDescription: '', ...meal, foodInTheMeal: meal.foodInTheMeal.map((food) => ({ ...food })) })),
})

const keys = new WeakMap<object, number>()
let lastKey = 0

/** Returns a key that identifies a row while rows are moved. A meal can contain the same food twice. */
export function keyOf<Row extends object>(row: Row): number {
  const key = keys.get(row) ?? ++lastKey
  keys.set(row, key)
  return key
}
