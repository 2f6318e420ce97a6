import { isWhole } from '@/both/nutrition/rows'
import { readToOpen } from '@/client/korvanaViews/common/library/readOnce'
import { NutritionPlans } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import type { NutritionPlan } from '@/collections/nutrition'

/** Loads a plan with its meals. If that fails, it tells the trainer why, and returns undefined. */
export const wholePlan = (id: string): Promise<NutritionPlan | undefined> => readToOpen(
  () => subscribe('nutritionPlanById', [id]), () => NutritionPlans.whole(id, isWhole),
  'Este plan ya no está en tu librería.',
)
