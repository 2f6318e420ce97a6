import type { z } from 'zod'
import { library, usable } from '@/both/library'
import { mutations } from '@/both/nutrition/mutations'
import { outlineOf, planInList } from '@/both/nutrition/rows'
import { expectUnchanged } from '@/both/platform/versions'
import type { NutritionPlan } from '@/collections/nutrition'
import { now } from '@/collections/types'
import { changeClient } from '@/server/clients/shared/change'
import { id, opened, readFrom } from '@/server/platform/arguments'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { runMutation, trainerMutation } from '@/server/platform/mutations'
import { settled, writtenPlan } from './planShape'

/** The nutrition plans of a team's library, and the copies that its clients hold. */

const plans = library<NutritionPlan>((db) => db.nutritionPlans)

function inLibrary(written: z.output<typeof writtenPlan>) {
  const plan = settled(written)
  return { ...plan, outline: outlineOf(plan) }
}

const whole = readFrom<NutritionPlan>()
const libraryPlan = whole(writtenPlan)
const clientPlan = whole(writtenPlan.extend({ _id: id }))

export const planMethods = {
  /** Gives the id. */
  addNutritionPlanPrivate: method('trainer', [libraryPlan], (context, plan) =>
    runMutation(context, plans.add, inLibrary(plan)), { long: true }),

  updateNutritionPlan: method('trainer', [libraryPlan, id, opened], (context, plan, planId, version) =>
    runMutation(context, plans.update, inLibrary(plan), planId, version), { long: true }),

  removeNutritionPlan: method('trainer', [id], (context, planId) => runMutation(context, plans.withdraw, planId)),

  duplicateNutritionPlan: trainerMutation([id], mutations.duplicateNutritionPlan),

  /** A plan that the client has already is replaced in its place. */
  addNutritionPlanToClient: method('trainer', [clientPlan, id, opened], async (context, given, clientId, version) => {
    const plan = { _id: given._id, ...settled(given), updatedAt: now() }
    await changeClient(context, clientId, (client) => {
      const held = client.nutrition?.plan ?? []
      const position = held.findIndex(({ _id }) => _id === plan._id)
      expectUnchanged(position < 0 ? 'removed' : held[position]?.updatedAt, version)
      client.nutrition = { plan: position < 0 ? [...held, plan] : held.with(position, plan) }
    })
  }, { long: true }),

  removeNutritionPlanToClient: method('trainer', [id, id], async (context, clientId, planId) => {
    await changeClient(context, clientId, ({ nutrition }) => {
      if (nutrition) nutrition.plan = nutrition.plan?.filter(({ _id }) => _id !== planId)
    })
  }),
}

export const planPublications = {
  /** Without their meals, which `nutritionPlanById` brings. */
  allNutritionPlans: publication('trainer', [], ({ caller }) => [query('nutritionPlans', usable(caller), planInList)]),

  nutritionPlanById: publication('trainer', [id], ({ caller }, _id) => [
    query('nutritionPlans', { ...usable(caller), _id }),
  ]),
}
