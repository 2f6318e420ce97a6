import { fixture, type MethodSamples, type PublicationSamples } from '../rights/sample'
import { writtenPlan } from './writtenPlan'

const plan = fixture(({ insert, authored }) => insert('nutritionPlans', { ...authored, description: '', meals: [] }))

export const planMethods: MethodSamples = {
  addNutritionPlanPrivate: { by: 'trainer', args: () => [writtenPlan()] },
  updateNutritionPlan: { by: 'trainer', args: async (own) => [writtenPlan(), await plan(own)] },
  removeNutritionPlan: { by: 'trainer', args: async (own) => [await plan(own)] },
  duplicateNutritionPlan: { by: 'trainer', args: async ({ team }) => [await plan(team)] },
  addNutritionPlanToClient: { by: 'trainer', args: ({ client }) => [writtenPlan(), client.id] },
  removeNutritionPlanToClient: { by: 'trainer', args: ({ client }) => [client.id, 'plan1'] },
}

export const planPublications: PublicationSamples = {
  allNutritionPlans: { by: 'trainer', given: ({ team }) => plan(team) },
  nutritionPlanById: { by: 'trainer', args: async ({ team }) => [await plan(team)] },
}
