import type { Addon } from '@/collections/payments'
import { changeOwnRecord } from '../ownRecord'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { ownChanges } from '../platform/versions'
import { centsOf, isPayable, isPrice, payableRule, priceRule } from './prices'

/** A product as its form sends it, with `visibleAllClients` as text. */
export type ProductForm = Pick<Addon, 'name' | 'description' | 'price'> & { visibleAllClients: string }

const fieldsOf = (form: ProductForm) => ({ ...form, visibleAllClients: form.visibleAllClients === 'true' })

/**
 * Checks a product. `opened` is the price with which its form was opened. It may stay even if it is too low for a card:
 * earlier versions allowed that.
 */
function checked(form: ProductForm, opened?: string) {
  if (!isPrice(form.price)) throw new Refusal(priceRule)
  if (form.price !== opened && !isPayable(centsOf(form.price))) throw new Refusal(payableRule)
  return fieldsOf(form)
}

const gone = () => new Refusal('Este producto ya no existe.', 'recordGone')

async function change(
  { db, caller, at }: MutationContext, id: string, fields: Partial<Addon>, known?: Partial<Addon>,
): Promise<Addon> {
  const changed = await db.addons.update(id, (addon) => {
    if (addon.professionalId !== caller.trainerId) throw new Refusal('Solo puedes cambiar tus productos.')
    if (addon.removed && !fields.removed) throw gone()
    Object.assign(addon, known ? ownChanges(addon, fields, known) : fields, { updatedAt: at })
  })
  if (!changed) throw gone()
  return changed
}

/** Mutations of the products that a trainer sells once, and of subscription plans. */
export const mutations = {
  addAddonProduct: async ({ db, caller, newId, at }: MutationContext, form: ProductForm): Promise<Addon> =>
    db.addons.insert({
      ...checked(form),
      _id: newId(),
      professionalId: caller.trainerId,
      removed: false,
      createdAt: at,
    }),
  updateAddonProduct: async (context: MutationContext, id: string, form: ProductForm, known?: ProductForm) =>
    change(context, id, checked(form, known?.price), known && fieldsOf(known)),
  /** Misspelt, but pages call the method by this name. */
  daleteAddonProduct: async (context: MutationContext, id: string) =>
    (await change(context, id, { removed: true }))._id,

  /** Stops the sale of a plan. Clients who have the plan keep it. */
  updateRemovedPlanField: (context: MutationContext, planId: string) => changeOwnRecord((trainer) => {
    const plan = trainer.paymentsData?.products?.find(({ id }) => id === planId)
    if (!plan) throw new Refusal('Este plan ya no está a la venta.')
    Object.assign(plan, { removed: true, updateAt: context.at })
  })(context),
}
