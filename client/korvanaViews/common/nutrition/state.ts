import { declareState, temporary } from '@/client/platform/state'
import type { Food, NutritionPlan } from '@/collections/nutrition'

/** The plan and the food that the nutrition screens of trainers and clients show. */
export const shownNutrition = declareState({
  selectedPlanForClient: temporary<NutritionPlan>(),
  viewFoodOptions: temporary<Food>(),
})
