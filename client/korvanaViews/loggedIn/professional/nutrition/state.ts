import { declareState, temporary } from '@/client/platform/state'
import type { Food, NutritionPlan } from '@/collections/nutrition'

/** What the screens of nutrition hand to their dialogs. The first four tell the editor what it is opened for. */
export const nutritionState = declareState({
  /** "new", or the id of a plan of the library. */
  nutritionPlanId: temporary<string>(),
  /** The client for whom the plan is saved. */
  assignNutritionToClient: temporary<string>(),
  /** The client whose plan `currentNutritionPlan` is; otherwise it is of the library. */
  editNutritionToClient: temporary<string>(),
  currentNutritionPlan: temporary<NutritionPlan>(),
  /** The plan that a client was last given, which his page shows first. */
  lastSavedPlanId: temporary<string>(),
  foodInfoModal: temporary<Food>(),
})
