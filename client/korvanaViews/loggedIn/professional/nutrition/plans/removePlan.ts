import { call } from '@/client/platform/connection/calls'
import { confirmRemoval } from '@/client/platform/dialogs/removal'

/** Both ask first, and tell whether the plan is gone. */

export const removePlan = (planId: string) => removing(() => call('removeNutritionPlan', planId))

export const unassignPlan = (clientId: string, planId: string) =>
  removing(() => call('removeNutritionPlanToClient', clientId, planId))

function removing(remove: () => Promise<unknown>): Promise<boolean> {
  return confirmRemoval(remove, {
    warning: 'No podrás recuperar este plan una vez eliminado',
    done: 'El plan se ha eliminado correctamente',
  })
}
