import { fixture, type MethodSamples } from '../rights/sample'

const plan = fixture(({ insert, authored }) => insert('nutritionPlans', { ...authored, description: '', meals: [] }))

export const methods: MethodSamples = {
  duplicateNutritionPlan: { by: 'trainer', args: async ({ team }) => [await plan(team)] },
}
