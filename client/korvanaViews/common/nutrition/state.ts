import { declareState, temporary } from '@/client/platform/state'
import type { Food, NutritionPlan } from '@/collections/nutrition'

/** What a trainer's and a client's screens of nutrition show of a plan. */
export const shownNutrition = declareState({
  selectedPlanForClient: temporary<NutritionPlan>(),
  viewFoodOptions: temporary<Food>(),
})
