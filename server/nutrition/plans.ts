import { usable } from '@/both/library'
import { mutations } from '@/both/nutrition/mutations'
import { planInList } from '@/both/nutrition/rows'
import type { NutritionPlan } from '@/collections/nutrition'
import { id, opened, readFrom } from '@/server/platform/arguments'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { runMutation, trainerMutation } from '@/server/platform/mutations'
import { settled, writtenPlan } from './planShape'

/** The nutrition plans of a team's library, and the copies that clients have. */

const whole = readFrom<NutritionPlan>()
const libraryPlan = whole(writtenPlan)
const clientPlan = whole(writtenPlan.extend({ _id: id }))

export const planMethods = {
  /** Returns the id of the new plan. */
  addNutritionPlanPrivate: method('trainer', [libraryPlan], (context, plan) =>
    runMutation(context, mutations.addNutritionPlanPrivate, settled(plan)), { long: true }),

  updateNutritionPlan: method('trainer', [libraryPlan, id, opened], (context, plan, planId, version) =>
    runMutation(context, mutations.updateNutritionPlan, settled(plan), planId, version), { long: true }),

  removeNutritionPlan: trainerMutation([id], mutations.removeNutritionPlan),
  duplicateNutritionPlan: trainerMutation([id], mutations.duplicateNutritionPlan),

  addNutritionPlanToClient: method('trainer', [clientPlan, id, opened], (context, plan, clientId, version) =>
    runMutation(context, mutations.addNutritionPlanToClient, { _id: plan._id, ...settled(plan) }, clientId, version),
  { long: true }),

  removeNutritionPlanToClient: trainerMutation([id, id], mutations.removeNutritionPlanToClient),
}

export const planPublications = {
  /** Plans without their meals, which `nutritionPlanById` adds. */
  allNutritionPlans: publication('trainer', [], ({ caller }) => [query('nutritionPlans', usable(caller), planInList)]),

  nutritionPlanById: publication('trainer', [id], ({ caller }, _id) => [
    query('nutritionPlans', { ...usable(caller), _id }),
  ]),
}
