import { expect, it } from 'vitest'
import {
  equivalencesOf,
  macroGauge,
  macroShare,
  portionOf,
  recalculateValuesPlan,
  searchMealPosition,
  valuesFor,
} from '@/both/nutrition/planFigures'
import type { MealFood, Nutrients, NutritionPlan } from '@/collections/nutrition'

const food = (values: Nutrients): MealFood => portionOf({ _id: 'f1', name: 'Avena', type: 'specific', ...values })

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

it('The totals of a plan add up the foods of all meals, stored as numbers or as texts', () => {
  const plan = recalculateValuesPlan(planOf([
    food({ energy: '123.456', fat: 10, carbs: 1, protein: '2.50' }),
    food({ energy: 100, fat: '0.25', carbs: 0, protein: 2, fiber: '3.10' }),
  ]))
  expect(plan.valuesPlan).toEqual({
    currentEnergy: '223.46', currentFat: '10.25', currentCarbs: '1.00', currentProtein: '4.50', currentFiber: '3.10',
  })
  expect(plan.valuesTarget.energy).toBe(2230)
})

it('A plan without foods has totals of 0', () => {
  const plan = recalculateValuesPlan(planOf([]))
  expect(Object.values(plan.valuesPlan)).toEqual(Array(5).fill('0.00'))
})

it.each([
  { total: 35, target: 70, gauge: { percentage: 50, color: '#FF9971' } },
  { total: 70, target: 70, gauge: { percentage: 100, color: '#FF9971' } },
  { total: 80, target: 70, gauge: { percentage: 100, color: '#ff0000' } },
  { total: 1, target: 0, gauge: { percentage: 100, color: '#ff0000' } },
  { total: 0, target: 0, gauge: { percentage: 0, color: '#FF9971' } },
])('The gauge for $total of $target g shows the share, in red above the target', ({ total, target, gauge }) => {
  const plan = planOf([food({ energy: 0, fat: total, carbs: 0, protein: 0 })], { fat: target, carbs: 0, protein: 0 })
  expect(macroGauge(recalculateValuesPlan(plan), 'fat')).toEqual(gauge)
})

it('A meal is found by its id, which screens have as text', () => {
  const meals = [{ mealId: 7 }, { mealId: 123 }]
  expect([searchMealPosition('123', meals), searchMealPosition(7, meals), searchMealPosition('8', meals)])
    .toEqual([1, 0, undefined])
})

it.each([
  // quantity, then energy, fat, carbs, protein, fiber
  ['150', '78.00', '0.75', '18.75', '3.00', '3.60'],
  ['37.5', '19.50', '0.19', '4.69', '0.75', '0.90'],
  ['25', '13.00', '0.13', '3.13', '0.50', '0.60'],
  ['', '0.00', '0.00', '0.00', '0.00', '0.00'],
])('"%s" g of a food have the right nutrients', (quantity, energy, fat, carbs, protein, fiber) => {
  expect(valuesFor({ energy: 52, fat: '0.5', carbs: 12.5, protein: '2', fiber: 2.4 }, quantity))
    .toEqual({ quantity, energy, fat, carbs, protein, fiber })
})

it('A food without fibre gets none, and values that are not numbers count as 0', () => {
  const broken = { energy: 'mucha', fat: '', carbs: 1, protein: 1 }
  expect(valuesFor(broken, '200'))
    .toEqual({ quantity: '200', energy: '0.00', fat: '0.00', carbs: '2.00', protein: '2.00' })
  expect(valuesFor({ ...broken, fiber: 0 }, '200').fiber).toBe(0)
  expect(recalculateValuesPlan(planOf([food(broken)])).valuesPlan.currentEnergy).toBe('0.00')
})

it.each([
  ['protein', 150, 1940, 31],
  ['carbs', '50.00', '400.00', 50],
  ['fat', '10.00', '400.00', 23],
  ['fat', 10, '0.00', 0],
  ['carbs', 0, 0, 0],
  ['protein', undefined, 250, 0],
] as const)('%s of %s g in %s kcal is %i per cent', (macro, grams, energy, share) => {
  expect(macroShare(macro, grams, energy)).toBe(share)
})

it('Each generic food scales its equivalences by its own quantity, and the plan is not changed', () => {
  const options = [{ optionName: 'Pollo', optionValue: '30' }, { optionName: 'Pavo', optionValue: '' }]
  const specific = { ...food({ energy: 1, fat: 0, carbs: 0, protein: 0 }), options }
  const generic = (grams: string): MealFood =>
    ({ ...specific, type: 'generic', valuesQuantity: valuesFor(specific, grams) })
  const plan = planOf([generic('150'), specific, generic('33'), { ...generic('100'), options: undefined }])
  const before = structuredClone(plan)

  expect(equivalencesOf(plan).map((block) => [block.quantity, ...block.options.map(({ grams }) => grams)]))
    .toEqual([['150', 45, 0], ['33', 9.9, 0], ['100']])
  expect(plan).toEqual(before)
})

it.each([
  ['25', '110', '27.5'],
  ['35', '7', '2.45'],
  ['33.33', '37.5', '12.49875'],
  ['9999.99', '9999.999', '999998.9000001'],
])('An option of %s g for %s g of its food is shown as exactly %s g', (optionValue, grams, read) => {
  const rice = food({ energy: 1, fat: 0, carbs: 0, protein: 0 })
  const options = [{ optionName: 'Pasta', optionValue }]
  const plan = planOf([{ ...rice, type: 'generic', options, valuesQuantity: valuesFor(rice, grams) }])
  expect(String(equivalencesOf(plan)[0]?.options[0]?.grams)).toBe(read)
})
