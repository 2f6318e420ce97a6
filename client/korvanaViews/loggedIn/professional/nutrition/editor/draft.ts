import { noTotals } from '@/both/nutrition/planFigures'
import type { Meal, NutritionPlan } from '@/collections/nutrition'

/** The editor's own copy of a plan, which has no id: another tab may begin with the same draft. */
type PlanDraft = Omit<NutritionPlan, '_id'>

export const newMeal = (mealsBefore: number): Meal => ({
  mealId: Math.floor(Math.random() * 1_000_000_000),
  mealName: `Comida ${mealsBefore + 1}`,
  mealDescription: '',
  foodInTheMeal: [],
})

/** What is typed into the name takes the place of the one that was proposed. */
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

/** Tells the rows apart while they move: the same food may stand twice in a meal. */
export function keyOf<Row extends object>(row: Row): number {
  const key = keys.get(row) ?? ++lastKey
  keys.set(row, key)
  return key
}
