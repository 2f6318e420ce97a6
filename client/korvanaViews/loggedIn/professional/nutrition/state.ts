import { declareState, temporary } from '@/client/platform/state'
import type { Food, NutritionPlan } from '@/collections/nutrition'

/** State that the nutrition screens share with their dialogs. The first four fields are the plan editor's purpose. */
export const nutritionState = declareState({
  /** "new", or the id of a plan of the library. */
  nutritionPlanId: temporary<string>(),
  /** The id of the client for whom the plan is saved. */
  assignNutritionToClient: temporary<string>(),
  /** The id of the client to whom `currentNutritionPlan` belongs. Undefined if it belongs to the library. */
  editNutritionToClient: temporary<string>(),
  currentNutritionPlan: temporary<NutritionPlan>(),
  /** The id of the client's plan that was saved last, which his nutrition screen shows first. */
  lastSavedPlanId: temporary<string>(),
  foodInfoModal: temporary<Food>(),
})
