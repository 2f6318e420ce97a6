import type { Food, NutritionPlan } from '@/collections/nutrition'
import { foodsOf } from './planFigures'

/** A food of the shared catalogue is known by its id, which is all that its copy in a plan keeps of its origin. */
export const cataloguePrefix = 'korvana-'

export const isOfCatalogue = ({ _id }: Pick<Food, '_id'>): boolean => _id.startsWith(cataloguePrefix)

export const drawsOnCatalogue = (plan: Pick<NutritionPlan, 'meals'>): boolean => foodsOf(plan).some(isOfCatalogue)
