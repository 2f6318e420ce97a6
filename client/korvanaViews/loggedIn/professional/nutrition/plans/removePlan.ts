import { call } from '@/client/platform/connection/calls'
import { confirmRemoval } from '@/client/platform/dialogs/removal'

/** Both functions ask first, and return true if the plan was deleted. */

export const removePlan = (planId: string) => removing(() => call('removeNutritionPlan', planId))

export const unassignPlan = (clientId: string, planId: string) =>
  removing(() => call('removeNutritionPlanToClient', clientId, planId))

function removing(remove: () => Promise<unknown>): Promise<boolean> {
  return confirmRemoval(remove, {
    warning: 'No podrás recuperar este plan una vez eliminado',
    done: 'El plan se ha eliminado correctamente',
  })
}
