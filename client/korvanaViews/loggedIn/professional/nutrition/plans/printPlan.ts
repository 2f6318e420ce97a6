import { sheetOf } from '@/client/korvanaViews/common/nutrition/planSheet'
import { printSheet, usePrintedSheet } from '@/client/korvanaViews/common/sheets/sheets'
import { confirm } from '@/client/platform/dialogs/alerts'
import type { NutritionPlan } from '@/collections/nutrition'
import { router } from '@/imports/startup/client/router'

/** Returns a function that prints a client's plan. The browser's own command prints `shown`, with the last options. */
export function usePlanPrint(shown: () => NutritionPlan | undefined) {
  let macros = true
  const paperOf = (plan: NutritionPlan) => sheetOf(plan, { headed: true, macros })

  usePrintedSheet(() => {
    const plan = shown()
    return plan && paperOf(plan)
  })

  return async (plan: NutritionPlan): Promise<void> => {
    const { path } = router.currentRoute.value
    macros = await confirm({
      title: '¿Quieres incluir macros y aportes energéticos?',
      text: 'Se mostrarán los datos de macros y aportes energéticos en la impresión del plan nutricional',
      cancelText: 'No, imprimir',
      confirmText: 'Si, imprimir',
    })
    if (router.currentRoute.value.path === path) await printSheet(paperOf(plan))
  }
}
