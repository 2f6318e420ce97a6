import { expect, it } from 'vitest'
import { refused, testTeam } from '../team'

const plan = { id: 'plan', name: 'Online', removed: false }
const { owner, collaborator, stranger, client, newCollaborator, read, insert } = await testTeam({
  owner: { paymentsData: { products: [plan] } },
})

it('Removing a plan changes only the record of its trainer', async () => {
  const others = () => Promise.all([read('professionals', collaborator.id), read('professionals', stranger.id)])
  const before = await others()
  await owner.call('updateRemovedPlanField', 'plan')
  await owner.call('updateRemovedPlanField', 'plan')
  expect(await read('professionals', owner.id)).toMatchObject({
    paymentsData: { products: [{ ...plan, removed: true }] },
  })
  expect(await others()).toEqual(before)
  await expect(client.call('updateRemovedPlanField', 'plan')).rejects.toHaveProperty('reason')
})

it('A product whose stored price is too low for a card can be renamed, but gets no other such price', async () => {
  const form = { name: 'Consulta', description: 'Una hora', price: '0.30', visibleAllClients: 'false' }
  const id = await insert('addons', { ...form, professionalId: owner.id, visibleAllClients: false, removed: false })
  await owner.call('updateAddonProduct', id, { ...form, name: 'Llamada' }, form)
  await expect(owner.call('updateAddonProduct', id, { ...form, price: '0.40' }, form))
    .rejects.toMatchObject(refused('0,50 €'))
  expect(await read('addons', id)).toMatchObject({ name: 'Llamada', price: '0.30' })
})

it('A client sees products that his trainers sell to everybody, and those that he is being offered', async () => {
  const sell = (name: string, fields: object = {}) =>
    insert('addons', { name, professionalId: owner.id, visibleAllClients: true, removed: false, ...fields })
  await sell('Todos')
  await sell('Retirado', { removed: true })
  await sell('Ajeno', { professionalId: stranger.id })
  await sell('De su colaborador', { professionalId: collaborator.id })
  await sell('De otro colaborador', { professionalId: (await newCollaborator('Alba')).id })
  const offered = await sell('Privado', { visibleAllClients: false })
  const onSale = () => client.cache.collection('addons').find().map(({ name }) => name).sort()

  await client.subscribe('allActiveAddonsForClient')
  expect(onSale()).toEqual(['De su colaborador', 'Todos'])
  await owner.call('offerPrivateAddonToClient', client.id, offered)
  await expect.poll(onSale).toEqual(['De su colaborador', 'Privado', 'Todos'])
  await owner.call('removeOfferedAddon', client.id, offered)
  await expect.poll(onSale).toEqual(['De su colaborador', 'Todos'])
})
