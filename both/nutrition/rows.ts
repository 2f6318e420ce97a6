import type { NutritionPlan, PlanOutline } from '@/collections/nutrition'
import { listed } from '../library'
import { drawsOnCatalogue } from './catalogue'

/** The fields of a plan in the library's list: all but its meals. */
export const planInList = [...listed, 'description', 'valuesPlan', 'outline'] as const

/** A plan as the list sends it to the page. `wholePlan` returns it with its meals. */
export type PlanRow = Pick<NutritionPlan, '_id' | typeof planInList[number]>

export const isWhole = (plan: PlanRow): plan is NutritionPlan => 'meals' in plan

const mostShown = 4

export const outlineOf = ({ meals }: Pick<NutritionPlan, 'meals'>): PlanOutline => ({
  meals: meals.slice(0, mostShown).map(({ mealName }) => ({ mealName })),
  drawsOnCatalogue: drawsOnCatalogue({ meals }),
})
