import type { Addon } from '@/collections/payments'
import { now } from '@/collections/types'
import { changeOwnRecord } from '../ownRecord'
import { Refusal } from '../platform/caller'
import type { MutationContext } from '../platform/mutation'
import { ownChanges } from '../platform/versions'
import { isPrice, priceRule } from './prices'

/** A product as the form sends it: the choice of who sees it is a text. */
export type ProductForm = Pick<Addon, 'name' | 'description' | 'price'> & { visibleAllClients: string }

const fieldsOf = (form: ProductForm) => ({ ...form, visibleAllClients: form.visibleAllClients === 'true' })

function checked(form: ProductForm) {
  if (!isPrice(form.price)) throw new Refusal(priceRule)
  return fieldsOf(form)
}

const gone = 'Este producto ya no existe.'

async function change(
  { db, caller }: MutationContext, id: string, fields: Partial<Addon>, known?: Partial<Addon>,
): Promise<Addon> {
  const changed = await db.addons.update(id, (addon) => {
    if (addon.professionalId !== caller.trainerId) throw new Refusal('Solo puedes cambiar tus productos.')
    if (addon.removed && !fields.removed) throw new Refusal(gone)
    Object.assign(addon, known ? ownChanges(addon, fields, known) : fields, { updatedAt: now() })
  })
  if (!changed) throw new Refusal(gone)
  return changed
}

/** Products that a trainer sells once. */
export const mutations = {
  addAddonProduct: async ({ db, caller, newId }: MutationContext, form: ProductForm): Promise<Addon> =>
    db.addons.insert({
      ...checked(form),
      _id: newId(),
      professionalId: caller.trainerId,
      removed: false,
      createdAt: now(),
    }),
  updateAddonProduct: async (context: MutationContext, id: string, form: ProductForm, known?: ProductForm) =>
    change(context, id, checked(form), known && fieldsOf(known)),
  /** Spelled so. */
  daleteAddonProduct: async (context: MutationContext, id: string) =>
    (await change(context, id, { removed: true }))._id,

  /** The plan is no longer sold; who has it keeps it. */
  updateRemovedPlanField: changeOwnRecord((trainer, planId: string) => {
    const plan = trainer.paymentsData?.products?.find(({ id }) => id === planId)
    if (plan) Object.assign(plan, { removed: true, updateAt: now() })
  }),
}
