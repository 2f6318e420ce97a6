import type { NutritionPlan } from '@/collections/nutrition'
import { type Content, library } from '../library'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { changedBy, expectOpened } from '../platform/versions'
import { changeClients } from '../rights'
import { refigured } from './planFigures'
import { outlineOf } from './rows'

const plans = library<NutritionPlan>((db) => db.nutritionPlans)

type Written = Omit<Content<NutritionPlan>, 'outline'>

function inLibrary(written: Written): Content<NutritionPlan> {
  const plan = refigured(written)
  return { ...plan, outline: outlineOf(plan) }
}

/** Mutations of the plans in a library, and of the copies that clients have. */
export const mutations = {
  addNutritionPlanPrivate: (context: MutationContext, plan: Written) => plans.add(context, inLibrary(plan)),
  updateNutritionPlan: (context: MutationContext, plan: Written, id: string, opened?: string) =>
    plans.update(context, inLibrary(plan), id, opened),
  removeNutritionPlan: plans.withdraw,
  duplicateNutritionPlan: plans.copy,

  /** Gives the client a plan, or replaces the one with the same id. `opened` is its version when the editor opened. */
  async addNutritionPlanToClient(
    context: MutationContext, written: Written & { _id: string }, clientId: string, opened?: string,
  ): Promise<void> {
    const plan = { ...refigured(written), ...changedBy(context) }
    await changeClients(context, [clientId], (client) => {
      const held = client.nutrition?.plan ?? []
      const position = held.findIndex(({ _id }) => _id === plan._id)
      const stored = held[position]
      if (stored) expectOpened(stored, opened)
      else if (typeof opened === 'string') throw new Refusal('Este plan ya no existe.', 'recordGone')
      client.nutrition = { plan: stored ? held.with(position, plan) : [...held, plan] }
    })
  },

  async removeNutritionPlanToClient(context: MutationContext, clientId: string, planId: string): Promise<void> {
    await changeClients(context, [clientId], ({ nutrition }) => {
      if (nutrition) nutrition.plan = nutrition.plan?.filter(({ _id }) => _id !== planId)
    })
  },
}
