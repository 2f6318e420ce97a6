import type { NutritionPlan } from '@/collections/nutrition'
import { library } from '../library'

const nutritionPlans = library<NutritionPlan>((db) => db.nutritionPlans)

export const mutations = {
  duplicateNutritionPlan: nutritionPlans.copy,
}
