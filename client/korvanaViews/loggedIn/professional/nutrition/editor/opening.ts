import { openDialog } from '@/client/platform/dialogs/dialogs'
import type { NutritionPlan } from '@/collections/nutrition'
import { wholePlan } from '../plans/wholePlan'
import { nutritionState } from '../state'

/** Functions that open the plan editor. The page must contain `nutritionModals`. */

/** Opens the editor for a new plan or one of the library. With a client, the result is saved as his plan instead. */
export async function editPlan(nutritionPlanId = 'new', assignNutritionToClient?: string): Promise<void> {
  const currentNutritionPlan = nutritionPlanId === 'new' ? undefined : await wholePlan(nutritionPlanId)
  if (nutritionPlanId === 'new' || currentNutritionPlan) {
    await open({ nutritionPlanId, currentNutritionPlan, assignNutritionToClient })
  }
}

export const editClientPlan = (currentNutritionPlan: NutritionPlan, clientId: string): Promise<void> =>
  open({ currentNutritionPlan, editNutritionToClient: clientId, assignNutritionToClient: clientId })

function open(purpose: typeof nutritionState): Promise<void> {
  resetEditor()
  Object.assign(nutritionState, purpose)
  return openDialog('newNutritionModal')
}

export function resetEditor(): void {
  nutritionState.nutritionPlanId = undefined
  nutritionState.assignNutritionToClient = undefined
  nutritionState.editNutritionToClient = undefined
  nutritionState.currentNutritionPlan = undefined
}
