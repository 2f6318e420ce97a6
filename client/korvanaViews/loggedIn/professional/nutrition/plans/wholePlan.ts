import { isWhole } from '@/both/nutrition/rows'
import { readOnce } from '@/client/korvanaViews/common/library/readOnce'
import { NutritionPlans } from '@/client/platform/collections'
import { subscribe } from '@/client/platform/connection/subscriptions'
import { toast } from '@/client/platform/dialogs/toasts'
import type { NutritionPlan } from '@/collections/nutrition'

/** Lists leave out the meals of their plans. This gives one with them, once they have come. */
export function storedPlan(id: string): NutritionPlan | undefined {
  const plan = NutritionPlans.get(id)
  return plan && isWhole(plan) ? plan : undefined
}

/** Fetches a plan with its meals, or tells the trainer that it is gone. */
export async function wholePlan(id: string): Promise<NutritionPlan | undefined> {
  const plan = await readOnce(() => subscribe('nutritionPlanById', [id]), () => storedPlan(id))
  if (plan) return plan
  toast('Este plan ya no está en tu librería.', { kind: 'error', position: 'bottom-left' })
  return undefined
}
