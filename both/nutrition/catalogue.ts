import type { Food, NutritionPlan } from '@/collections/nutrition'
import { foodsOf } from './planFigures'

/** The prefix of ids in the shared food catalogue. A copy of a food in a plan keeps nothing else of its origin. */
export const cataloguePrefix = 'korvana-'

export const isOfCatalogue = ({ _id }: Pick<Food, '_id'>): boolean => _id.startsWith(cataloguePrefix)

export const drawsOnCatalogue = (plan: Pick<NutritionPlan, 'meals'>): boolean => foodsOf(plan).some(isOfCatalogue)
