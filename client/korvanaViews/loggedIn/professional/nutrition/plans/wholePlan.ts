import { isWhole } from '@/both/nutrition/rows'
import { readOnce } from '@/client/korvanaViews/common/library/readOnce'
import { NutritionPlans } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { toast } from '@/client/platform/dialogs/toasts'
import type { NutritionPlan } from '@/collections/nutrition'

/** Fetches a plan with its meals, or tells the trainer that it is gone. */
export async function wholePlan(id: string): Promise<NutritionPlan | undefined> {
  const plan = await readOnce(() => subscribe('nutritionPlanById', [id]), () => NutritionPlans.whole(id, isWhole))
  if (plan) return plan
  toast('Este plan ya no está en tu librería.', { kind: 'error', position: 'bottom-left' })
  return undefined
}
