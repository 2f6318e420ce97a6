import { mutations, type ProductForm } from '@/both/payments/mutations'
import { not, oneOf } from '@/both/platform/selector'
import { id, optional, shapeOf, text } from '@/server/platform/arguments'
import { publication } from '@/server/platform/declare'
import { query } from '@/server/platform/live/liveQuery'
import { trainerMutation } from '@/server/platform/mutations'

/** What a trainer sells. */

const product = shapeOf<ProductForm>()({
  name: text(500), description: text(), price: text(20), visibleAllClients: text(10),
})

export const productMethods = {
  addAddonProduct: trainerMutation([product], mutations.addAddonProduct),
  updateAddonProduct: trainerMutation([id, product, optional(product)], mutations.updateAddonProduct),
  daleteAddonProduct: trainerMutation([id], mutations.daleteAddonProduct),
  updateRemovedPlanField: trainerMutation([id], mutations.updateRemovedPlanField),
}

export const productPublications = {
  allActiveAddonsForProfessional: publication('trainer', [], ({ caller }) => [
    query('addons', { professionalId: caller.trainerId, removed: not(true) }),
  ]),

  /** What the client may buy: what his trainers sell to everybody, and what was offered to him alone. */
  allActiveAddonsForClient: publication('client', [], async ({ caller, follow }) => {
    const [client] = await follow(
      query('clients', { _id: caller.clientId }, ['subscriptionData.privateAddonsOffered']),
    )
    const offered = client?.subscriptionData?.privateAddonsOffered?.map(({ addon }) => addon) ?? []
    const trainers = oneOf([caller.teamId, ...caller.trainerIds])
    const anyOf = [{ professionalId: trainers, visibleAllClients: true }, { _id: oneOf(offered) }]
    return [query('addons', { removed: not(true), anyOf }, ['name', 'description', 'price', 'professionalId'])]
  }),

  /** A product, for whoever has its link. */
  addonById: publication('anyone', [optional(id)], (_, addonId) =>
    addonId
      ? [query('addons', { _id: addonId, removed: not(true) }, ['name', 'description', 'price', 'professionalId'])]
      : []),
}
