import { bodies } from '@/both/nutrition/bodies'
import { id } from '@/server/platform/arguments'
import { forTrainers } from '@/server/platform/bodies'

/** The nutrition plans of a team's library. */

export const planMethods = {
  duplicateNutritionPlan: forTrainers([id], bodies.duplicateNutritionPlan),
}
