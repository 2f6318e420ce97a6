import { declareState, temporary } from '@/client/platform/state'
import type { NutritionPlan } from '@/collections/nutrition'

/** What the screens of nutrition hand to their dialogs. */
export const nutritionState = declareState({
  currentNutritionPlan: temporary<NutritionPlan>(),
})
