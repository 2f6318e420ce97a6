import { printPlanSheet } from '@/client/korvanaViews/common/nutrition/planSheet'
import { confirm } from '@/client/platform/dialogs/alerts'
import type { NutritionPlan } from '@/collections/nutrition'
import { router } from '@/imports/startup/client/router'

/** Prints with the figures or without, as the trainer answers. */
export async function printPlan(plan: NutritionPlan): Promise<void> {
  const { path } = router.currentRoute.value
  const macros = await confirm({
    title: '¿Quieres incluir macros y aportes energéticos?',
    text: 'Se mostrarán los datos de macros y aportes energéticos en la impresión del plan nutricional',
    cancelText: 'No, imprimir',
    confirmText: 'Si, imprimir',
  })
  if (router.currentRoute.value.path === path) await printPlanSheet(plan, { macros })
}
