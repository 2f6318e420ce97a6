import { h } from 'vue'
import { ownClient } from '@/client/platform/accounts/people'
import type { NutritionPlan } from '@/collections/nutrition'
import { mailSheet, type Sheet } from '../sheets/sheets'
import printBasicNutritionPlan from './printBasicNutritionPlan.vue'

/** Returns the sheet of a plan. By default it is the client's, with grams only. */
export const sheetOf = (plan: NutritionPlan, form: { headed?: boolean; macros?: boolean } = {}): Sheet =>
  ({ id: 'printnutritionplan', title: plan.name, content: h(printBasicNutritionPlan, { plan, ...form }) })

/** Asks for confirmation, and mails a plan: a trainer to one of his clients, a client to himself. */
export function mailPlanSheet(plan: NutritionPlan, clientId: string): Promise<boolean> {
  const text = ownClient.value
    ? 'Recibirá un correo electrónico con su plan nutricional, que podrá imprimir'
    : 'El cliente recibirá un correo electrónico con su plan nutricional, desde donde podrá imprimir el plan'
  const title = 'Imprimir Plan Nutricional'
  const sent = 'El plan de nutrición se ha enviado'
  return mailSheet(sheetOf(plan), { clientId, title, text, sent, kind: 'nutriPlan' })
}
