import { valuesFor } from '@/both/nutrition/planFigures'
import { fixture, type MethodSamples, type PublicationSamples } from '../rights/sample'
import { oats, writtenPlan } from './writtenPlan'

const plan = fixture(({ insert, authored }) => insert('nutritionPlans', { ...authored, description: '', meals: [] }))

/** Returns a plan with the figures that its page has calculated, and shows. */
const written = () => writtenPlan({}, [{ ...oats('50'), valuesQuantity: valuesFor(oats('50'), '50') }])

export const planMethods: MethodSamples = {
  addNutritionPlanPrivate: { by: 'trainer', args: () => [written()] },
  updateNutritionPlan: { by: 'trainer', args: async (own) => [written(), await plan(own)] },
  removeNutritionPlan: { by: 'trainer', args: async (own) => [await plan(own)] },
  duplicateNutritionPlan: { by: 'trainer', args: async ({ team }) => [await plan(team)] },
  addNutritionPlanToClient: { by: 'trainer', args: ({ client }) => [written(), client.id] },
  removeNutritionPlanToClient: {
    by: 'trainer',
    given: ({ db, client }) =>
      db.clients.update(client.id, (record) => void Object.assign(record, { nutrition: { plan: [written()] } })),
    args: ({ client }) => [client.id, written()._id],
  },
}

export const planPublications: PublicationSamples = {
  allNutritionPlans: { by: 'trainer', given: ({ team }) => plan(team) },
  nutritionPlanById: { by: 'trainer', args: async ({ team }) => [await plan(team)] },
}
