import type { Area } from '@/server/platform/area'
import { completeCatalogue } from './catalogue'
import { foodMethods, foodPublications } from './foods'
import { planMethods, planPublications } from './plans'
import { recipeMethods, recipePublications } from './recipes'

/** Foods, recipes and plans. */
export const nutrition = {
  indexes: {
    food: { fields: ['team', 'public'] },
    recipes: { fields: ['team', 'public'] },
    nutritionPlans: { fields: ['team', 'public'] },
  },
  methods: { ...foodMethods, ...recipeMethods, ...planMethods },
  publications: { ...foodPublications, ...recipePublications, ...planPublications },
  start: completeCatalogue,
} satisfies Area
