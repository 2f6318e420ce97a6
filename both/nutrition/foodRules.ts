import type { Food, Nutrients } from '@/collections/nutrition'
import { isUpTo, mostGrams, mostPer100g } from './bounds'

/** What a food can be: the form says it beside each field, and the server holds to it. */

export const foodTypes = ['specific', 'generic', 'supplement'] as const

/** Equivalences come with each food of a list. */
export const mostOptions = 100
export const longestOption = 100

export const hasTwoDecimals = (value: string): boolean => /^-?\d+(\.\d{1,2})?$/.test(value)

/** A number from 0 to `most`, with a point and two decimals at most. */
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

/** Labels round each figure, so that theirs may add up to a little more than all. */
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
