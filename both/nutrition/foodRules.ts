import type { Food, Nutrients } from '@/collections/nutrition'
import { isUpTo, mostGrams, mostPer100g } from './bounds'

/** The rules for a food. The form shows them beside its fields, and the server checks them. */

export const foodTypes = ['specific', 'generic', 'supplement'] as const

/** Equivalences of one food. Limited, because lists send them with every food. */
export const mostOptions = 100
export const longestOption = 100

export const hasTwoDecimals = (value: string): boolean => /^-?\d+(\.\d{1,2})?$/.test(value)

/** True for a number from 0 to `most`, with at most two decimals after a point. */
export const isAmount = (value: number | string | undefined, most: number): boolean =>
  hasTwoDecimals(String(value)) && isUpTo(most, value)

export const amountRule = (most: number) =>
  `un número entre 0 y ${most.toLocaleString('es')}, con dos decimales como mucho`

const spoken = [
  ['energy', 'La energía tiene'],
  ['protein', 'Las proteínas tienen'],
  ['carbs', 'Los carbohidratos tienen'],
  ['fat', 'Las grasas tienen'],
  ['fiber', 'La fibra tiene'],
] as const

/** Grams of macronutrients in 100 g. It is more than 100, because labels round each of them. */
const mostMacros = 105

export function foodProblem(food: Nutrients & Pick<Food, 'name' | 'options'>): string | undefined {
  if (!food.name.trim()) return 'El alimento necesita un nombre.'
  for (const [nutrient, subject] of spoken) {
    const most = mostPer100g[nutrient]
    if (!isAmount(food[nutrient], most)) return `${subject} que ser ${amountRule(most)}.`
  }
  if (Number(food.protein) + Number(food.carbs) + Number(food.fat) > mostMacros) {
    return 'Proteínas, carbohidratos y grasas suman más de 100 g. Indica los valores de 100 gramos de alimento.'
  }
  if (food.options?.some(({ optionValue }) => optionValue && !isAmount(optionValue, mostGrams))) {
    return `Los gramos de una equivalencia tienen que ser ${amountRule(mostGrams)}.`
  }
  return undefined
}
