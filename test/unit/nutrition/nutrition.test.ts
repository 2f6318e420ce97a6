import { expect, it, vi } from 'vitest'
import {
  macroGauge,
  recalculateValuesPlan,
  searchMealPosition,
} from '@/client/korvanaViews/loggedIn/professional/nutrition/planFigures'
import { nutritionState } from '@/client/korvanaViews/loggedIn/professional/nutrition/state'
import type { MealFood, NutritionPlan } from '@/collections/nutrition'

// The state store looks for stored values as it loads.
vi.hoisted(() => vi.stubGlobal('localStorage', {}))

function food(values: Omit<MealFood['valuesQuantity'], 'quantity'>): MealFood {
  return { _id: 'f1', name: 'Avena', type: 'specific', ...values, valuesQuantity: { quantity: 100, ...values } }
}

function planOf(foods: MealFood[], targets = { fat: 70, carbs: 250, protein: 150 }): NutritionPlan {
  return {
    _id: 'plan1',
    name: 'Volumen',
    description: '',
    valuesTarget: { ...targets, fiber: 0, energy: 0 },
    valuesPlan: { currentEnergy: 0, currentFat: 0, currentCarbs: 0, currentProtein: 0, currentFiber: 0 },
    meals: foods.map((item, mealId) => ({ mealId, mealName: `Comida ${mealId + 1}`, foodInTheMeal: [item] })),
  }
}

it('adds up the foods of all meals, numbers and texts alike, and shows the plan in the editor', () => {
  const plan = planOf([
    food({ energy: '123.456', fat: 10, carbs: 1, protein: '2.50' }),
    food({ energy: 100, fat: '0.25', carbs: 0, protein: 2, fiber: '3.10' }),
  ])
  recalculateValuesPlan(plan)
  expect(plan.valuesPlan).toEqual({
    currentEnergy: '223.46', currentFat: '10.25', currentCarbs: '1.00', currentProtein: '4.50', currentFiber: '3.10',
  })
  expect(plan.valuesTarget.energy).toBe(2230)
  expect(nutritionState.currentNutritionPlan).toEqual(plan)
})

it('writes totals of 0 for a plan without foods', () => {
  const plan = planOf([])
  recalculateValuesPlan(plan)
  expect(Object.values(plan.valuesPlan)).toEqual(Array(5).fill('0.00'))
})

it.each([
  { total: 35, target: 70, gauge: { percentage: 50, color: '#FF9971' } },
  { total: 70, target: 70, gauge: { percentage: 100, color: '#FF9971' } },
  { total: 80, target: 70, gauge: { percentage: 100, color: '#ff0000' } },
  { total: 1, target: 0, gauge: { percentage: 100, color: '#ff0000' } },
  { total: 0, target: 0, gauge: { percentage: 0, color: '#FF9971' } },
])('a gauge for $total of $target', ({ total, target, gauge }) => {
  const plan = planOf([food({ energy: 0, fat: total, carbs: 0, protein: 0 })], { fat: target, carbs: 0, protein: 0 })
  recalculateValuesPlan(plan)
  expect(macroGauge(plan, 'fat')).toEqual(gauge)
})

it('finds a meal by the id that the screen has as text', () => {
  const meals = [{ mealId: 7 }, { mealId: 123 }]
  expect([searchMealPosition('123', meals), searchMealPosition(7, meals), searchMealPosition('8', meals)])
    .toEqual([1, 0, undefined])
})
