import { macroShare, totalNames } from '@/both/nutrition/planFigures'
import type { ValuesPlan } from '@/collections/nutrition'

/** The names of the nutrients, and the colours by which they are known. */
export const nutrients = {
  protein: { name: 'Proteinas', color: '#3fbf6a' },
  carbs: { name: 'Carbohidratos', color: '#35aeea' },
  fat: { name: 'Grasas', color: '#f5824f' },
  fiber: { name: 'Fibra', color: '#a583e0' },
}

/** The columns of a meal's table with the figures of each food. */
export const mealColumns = [
  { nutrient: 'energy', header: 'Calorías (kcal)' },
  { nutrient: 'protein', header: 'Proteinas (g)' },
  { nutrient: 'carbs', header: 'Carbs (g)' },
  { nutrient: 'fat', header: 'Grasas (g)' },
  { nutrient: 'fiber', header: 'Fibra (g)' },
] as const

/** Returns a figure as it is shown: "120.00 g (48%)". Fibre has no share of the energy. */
export function figureOf(nutrient: keyof typeof nutrients, amount: number | string, energy: number | string) {
  const percentage = nutrient === 'fiber' ? undefined : macroShare(nutrient, amount, energy)
  return { nutrient, grams: `${amount} g`, percentage, share: percentage === undefined ? '' : `(${percentage}%)` }
}

const summarised = [['carbs', 'Carbs'], ['protein', 'Proteinas'], ['fat', 'Grasas'], ['fiber', 'Fibra']] as const

/** Returns the totals of a plan as they are shown. */
export const summaryOf = (totals: ValuesPlan) =>
  summarised.map(([nutrient, label]) =>
    ({ label, ...figureOf(nutrient, totals[totalNames[nutrient]], totals.currentEnergy) }))
