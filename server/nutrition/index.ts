import type { Area } from '@/server/platform/area'
import { planMethods } from './plans'

/** Foods, recipes and plans. */
export const nutrition = {
  indexes: {
    food: { fields: ['team', 'public'] },
    recipes: { fields: ['team', 'public'] },
    nutritionPlans: { fields: ['team', 'public'] },
  },
  methods: planMethods,
} satisfies Area
