import { alertTimed, confirmWhile } from '@/client/platform/dialogs/alerts'
import { call } from '@/client/platform/line/calls'

/** Both ask first, and tell whether the plan is gone. */

export const removePlan = (planId: string) => removing(() => call('removeNutritionPlan', planId))

export const unassignPlan = (clientId: string, planId: string) =>
  removing(() => call('removeNutritionPlanToClient', clientId, planId))

async function removing(remove: () => Promise<unknown>): Promise<boolean> {
  const text = 'No podrás recuperar este plan una vez eliminado'
  if (!await confirmWhile({ text, confirmText: 'Si, eliminar', danger: true }, remove)) return false
  void alertTimed({ title: '¡Eliminado!', text: 'El plan se ha eliminado correctamente' })
  return true
}
