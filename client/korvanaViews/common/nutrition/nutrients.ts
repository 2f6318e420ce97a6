import { macroShare, totalNames } from '@/both/nutrition/planFigures'
import type { ValuesPlan } from '@/collections/nutrition'

/** How the nutrients are called, and the colours by which they are known. */
export const nutrients = {
  protein: { name: 'Proteinas', color: '#3fbf6a' },
  carbs: { name: 'Carbohidratos', color: '#35aeea' },
  fat: { name: 'Grasas', color: '#f5824f' },
  fiber: { name: 'Fibra', color: '#a583e0' },
}

/** The figures of a food in the table of a meal. */
export const mealColumns = [
  { nutrient: 'energy', header: 'Calorías (kcal)' },
  { nutrient: 'protein', header: 'Proteinas (g)' },
  { nutrient: 'carbs', header: 'Carbs (g)' },
  { nutrient: 'fat', header: 'Grasas (g)' },
  { nutrient: 'fiber', header: 'Fibra (g)' },
] as const

const summarised = [['carbs', 'Carbs'], ['protein', 'Proteinas'], ['fat', 'Grasas'], ['fiber', 'Fibra']] as const

/** The totals of a plan as they are read: "120.00 g (48%)". Fibre has no share. */
export const summaryOf = (totals: ValuesPlan) =>
  summarised.map(([nutrient, label]) => {
    const grams = totals[totalNames[nutrient]]
    const share = nutrient === 'fiber' ? '' : `(${macroShare(nutrient, grams, totals.currentEnergy)}%)`
    return { nutrient, label, grams: `${grams} g`, share }
  })
