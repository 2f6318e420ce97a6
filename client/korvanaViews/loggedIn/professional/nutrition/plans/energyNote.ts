import type { NutritionPlan } from '@/collections/nutrition'

export const energyNote = ({ valuesPlan }: NutritionPlan): string =>
  'El valor energético se calcula: (g Grasas)*9 + (g Prots)*4 + (g Carbs)*4 + (g Fibra)*2 = '
  + `${valuesPlan.currentEnergy} kcal`
