import { fixture, type MethodSamples, type PublicationSamples } from '../rights/sample'

const product = { name: 'Valoración', description: '', price: '30', visibleAllClients: 'true' }

export const addon = fixture(({ insert, trainer }) =>
  insert('addons', { ...product, visibleAllClients: true, professionalId: trainer.id, removed: false }))

const ownersAddon = fixture(({ insert, owner }) =>
  insert('addons', { ...product, visibleAllClients: true, professionalId: owner.id, removed: false }))

const plan = fixture(async ({ db, trainer, newId }) => {
  const sold = { id: newId(), name: 'Mensual', description: '', price: 30, frecuency: '1', removed: false }
  await db.professionals.update(trainer.id, (stored) => {
    stored.paymentsData = { products: [{ ...sold, stripePlan: '', stripeProduct: '' }] }
  })
  return sold.id
})

export const methods: MethodSamples = {
  addAddonProduct: { by: 'trainer', args: () => [product] },
  updateAddonProduct: { by: 'trainer', args: async (own) => [await addon(own), product] },
  daleteAddonProduct: { by: 'trainer', args: async (own) => [await addon(own)] },
  updateRemovedPlanField: { by: 'trainer', args: async (own) => [await plan(own)], ignores: 'It looks among his own' },
}

export const publications: PublicationSamples = {
  allActiveAddonsForProfessional: { by: 'trainer', given: addon },
  allActiveAddonsForClient: { by: 'client', given: ({ team }) => ownersAddon(team) },
  addonById: { by: 'visitor', args: async (own) => [await addon(own)], open: 'For whoever has its link' },
}
