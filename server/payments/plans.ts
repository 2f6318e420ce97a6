import { z } from 'zod'
import { isPrice, longestPeriod } from '@/both/payments/prices'
import { Refusal } from '@/both/platform/caller'
import { ownChanges } from '@/both/platform/versions'
import type { SubscriptionPlan } from '@/collections/payments'
import { id, lastSeen, shapeOf, text } from '@/server/platform/arguments'
import { method } from '@/server/platform/declare'
import type { Services } from '@/server/platform/services'
import { sellerOf } from './sellers'
import { createPlan } from './service/catalogue'
import { waiting } from './steps'

/** The subscription plans that an owner sells. */

export async function plansOf({ db }: Pick<Services, 'db'>, teamId: string): Promise<SubscriptionPlan[]> {
  return (await db.professionals.get(teamId, ['paymentsData.products']))?.paymentsData?.products ?? []
}

export async function planOnSale(services: Pick<Services, 'db'>, teamId: string, planId: string) {
  const plan = (await plansOf(services, teamId)).find((each) => each.id === planId && !each.removed)
  if (!plan) throw new Refusal('Este plan ya no existe.')
  return plan
}

type PlanForm = Omit<SubscriptionPlan, 'id' | 'stripePlan' | 'stripeProduct' | 'removed' | 'updateAt'>

const wording = { name: text(250), description: text() }

function expectWording({ name, description }: Pick<SubscriptionPlan, 'name' | 'description'>): void {
  if (!name.trim() || !description.trim()) throw new Refusal('El plan necesita un nombre y una descripción.')
}

export const planMethods = {
  addSubscriptionPlan: method(
    'owner',
    [shapeOf<PlanForm>()({ ...wording, price: z.number(), frecuency: text(10) })],
    async (context, form): Promise<SubscriptionPlan> => {
      const { db, caller, newId } = context
      const months = Number(form.frecuency)
      expectWording(form)
      if (form.price < 1 || !isPrice(String(form.price))) {
        throw new Refusal('El precio debe estar entre 1 y 999.999 €, con dos decimales como mucho.')
      }
      if (!Number.isInteger(months) || months < 1 || months > longestPeriod) {
        throw new Refusal(`La periodicidad debe ser de 1 a ${longestPeriod} meses.`)
      }
      const wanted = { ...form, id: newId(), frecuency: String(months), removed: false }
      const plan = { ...wanted, ...(await createPlan(await sellerOf(context, caller.teamId), wanted, wanted.id)) }
      await db.professionals.update(caller.teamId, (owner) => {
        owner.paymentsData = { ...owner.paymentsData, products: [...(owner.paymentsData?.products ?? []), plan] }
      })
      return plan
    },
    waiting,
  ),

  /**
   * Changes name and description of a plan, but never price and period. Clients who have the plan keep its former name,
   * on invoices too: the service prints its product's name there, so the new name gets a new product.
   */
  updateSubscriptionPlan: method('owner', [z.object({ id, ...wording }), lastSeen(z.object(wording))], async (
    context, form, known,
  ) => {
    const { db, caller, newId } = context
    expectWording(form)
    const stored = await planOnSale(context, caller.teamId, form.id)
    const changes = ownChanges(stored, form, known)
    const wanted = { ...stored, ...changes }
    const made = await createPlan(await sellerOf(context, caller.teamId), wanted, newId())
    const plan: SubscriptionPlan = { ...wanted, ...made }
    await db.professionals.update(caller.teamId, ({ paymentsData }) => {
      for (const stored of paymentsData?.products ?? []) if (stored.id === form.id) Object.assign(stored, changes, made)
    })
    return plan
  }, waiting),
}
