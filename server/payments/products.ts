import { mutations, type ProductForm } from '@/both/payments/mutations'
import { not, oneOf } from '@/both/platform/selector'
import { followPrices } from '@/server/landing/shared/prices'
import { id, lastSeen, optional, shapeOf, text } from '@/server/platform/arguments'
import { method, publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { runMutation, trainerMutation } from '@/server/platform/mutations'

const product = shapeOf<ProductForm>()({
  name: text(500), description: text(), price: text(20), visibleAllClients: text(10),
})

export const productMethods = {
  addAddonProduct: trainerMutation([product], mutations.addAddonProduct),
  /** Also changes the price on the trainer's public page, which may offer the product. */
  updateAddonProduct: method('trainer', [id, product, lastSeen(product)], async (context, ...given) => {
    const changed = await runMutation(context, mutations.updateAddonProduct, ...given)
    await context.db.professionals.update(context.caller.trainerId, ({ landingInfo }) =>
      followPrices(landingInfo, [changed]))
    return changed
  }),
  daleteAddonProduct: trainerMutation([id], mutations.daleteAddonProduct),
  updateRemovedPlanField: trainerMutation([id], mutations.updateRemovedPlanField),
}

export const productPublications = {
  allActiveAddonsForProfessional: publication('trainer', [], ({ caller }) => [
    query('addons', { professionalId: caller.trainerId, removed: not(true) }),
  ]),

  /** The products that a client may buy: what the trainers sell to everybody, and what was offered to this client. */
  allActiveAddonsForClient: publication('client', [], async ({ caller, follow }) => {
    const [client] = await follow(
      query('clients', { _id: caller.clientId }, ['subscriptionData.privateAddonsOffered']),
    )
    const offered = client?.subscriptionData?.privateAddonsOffered?.map(({ addon }) => addon) ?? []
    const trainers = oneOf([caller.teamId, ...caller.trainerIds])
    const anyOf = [{ professionalId: trainers, visibleAllClients: true }, { _id: oneOf(offered) }]
    return [query('addons', { removed: not(true), anyOf }, ['name', 'description', 'price', 'professionalId'])]
  }),

  /** A product, for everybody who has its link. */
  addonById: publication('anyone', [optional(id)], (_, addonId) =>
    addonId
      ? [query('addons', { _id: addonId, removed: not(true) }, ['name', 'description', 'price', 'professionalId'])]
      : []),
}
