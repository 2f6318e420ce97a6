import type { MealFood, NutritionPlan } from '@/collections/nutrition'

/** Returns `quantity` grams of oats, with totals that the page has got wrong. */
export const oats = (quantity: number | string, fields: Partial<MealFood> = {}): MealFood => ({
  _id: 'avena', name: 'Avena', type: 'specific', energy: 370, protein: '13.5', carbs: 58, fat: '7', fiber: 10,
  valuesQuantity: { quantity, energy: 1, protein: 1, carbs: 1, fat: 1 },
  ...fields,
})

/** Returns a plan with one meal, as a page sends it. */
export const writtenPlan = (fields: Partial<NutritionPlan> = {}, foodInTheMeal = [oats('50')]): NutritionPlan => ({
  _id: 'plan1',
  name: 'Volumen',
  description: '',
  valuesTarget: { protein: 150, carbs: 200, fat: 60, fiber: 0, energy: 1 },
  valuesPlan: { currentEnergy: 0, currentFat: 0, currentCarbs: 0, currentProtein: 0, currentFiber: 0 },
  meals: [{ mealId: 1, mealName: 'Desayuno', foodInTheMeal }],
  ...fields,
})
