import { expect, it } from 'vitest'
import { testTeam } from '../team'

const plan = { id: 'plan', name: 'Online', removed: false }
const { owner, collaborator, stranger, client, read } = await testTeam({
  owner: { paymentsData: { products: [plan] } },
})

it('A plan is marked as removed in the record of its trainer alone', async () => {
  const others = () => Promise.all([read('professionals', collaborator.id), read('professionals', stranger.id)])
  const before = await others()
  await owner.call('updateRemovedPlanField', 'plan')
  expect(await read('professionals', owner.id)).toMatchObject({
    paymentsData: { products: [{ ...plan, removed: true }] },
  })
  expect(await others()).toEqual(before)
  await expect(client.call('updateRemovedPlanField', 'plan')).rejects.toHaveProperty('reason')
})
