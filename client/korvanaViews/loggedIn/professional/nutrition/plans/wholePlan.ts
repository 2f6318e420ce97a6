import { isWhole } from '@/both/nutrition/rows'
import { readToOpen } from '@/client/korvanaViews/common/library/readOnce'
import { NutritionPlans } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import type { NutritionPlan } from '@/collections/nutrition'

/** Fetches a plan with its meals, or tells the trainer why it cannot. */
export const wholePlan = (id: string): Promise<NutritionPlan | undefined> => readToOpen(
  () => subscribe('nutritionPlanById', [id]), () => NutritionPlans.whole(id, isWhole),
  'Este plan ya no está en tu librería.',
)
