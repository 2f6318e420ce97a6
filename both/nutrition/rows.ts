import type { NutritionPlan, PlanOutline } from '@/collections/nutrition'
import { listed } from '../library'
import { drawsOnCatalogue } from './catalogue'

/** What the library's list gives of a plan: all but its meals. */
export const planInList = [...listed, 'description', 'valuesPlan', 'outline'] as const

/** A plan as a page has it from the list. `wholePlan` gives the rest. */
export type PlanRow = Pick<NutritionPlan, '_id' | typeof planInList[number]>

export const isWhole = (plan: PlanRow): plan is NutritionPlan => 'meals' in plan

const mostShown = 4

export const outlineOf = ({ meals }: Pick<NutritionPlan, 'meals'>): PlanOutline => ({
  meals: meals.slice(0, mostShown).map(({ mealName }) => ({ mealName })),
  drawsOnCatalogue: drawsOnCatalogue({ meals }),
})
