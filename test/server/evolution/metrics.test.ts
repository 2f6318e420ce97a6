import { expect, it } from 'vitest'
import { bodyWeightId } from '@/both/evolution/metrics'
import { refused, testTeam } from '../team'

const weight = { id: bodyWeightId, name: 'Peso corporal', unit: 'kg', current: '70' }
const { db, owner, collaborator, client } = await testTeam({ client: { evolution: { metrics: [weight] } } })
const metrics = async () => (await db.clients.get(client.id))!.evolution.metrics

it('A trainer can add metrics, change their goals and remove them, but cannot remove the body weight', async () => {
  await collaborator.call('newMetricForClient', client.id, { name: 'Grasa', unit: '%', goal: '18', current: '24.5' })
  await collaborator.call('newMetricForClient', client.id, { name: 'Grasa', unit: '', goal: '-3', current: '' })
  const [, fat, other] = await metrics()
  expect(fat).toMatchObject({ current: '24.5', data: [{ y: '24.5' }] })
  expect(other).not.toHaveProperty('data')

  await owner.call('updateMetricGoal', client.id, '', fat!)
  expect((await metrics()).map(({ goal }) => goal)).toEqual([undefined, '', '-3'])
  for (const { call } of [owner, collaborator]) await call('removeMetricForClient', client.id, fat!.id)
  await expect(owner.call('updateMetricGoal', client.id, '70', { id: 'waist' }))
    .rejects.toMatchObject(refused('ya no tiene esta métrica'))
  await expect(owner.call('removeMetricForClient', client.id, bodyWeightId))
    .rejects.toMatchObject(refused('El peso corporal no se puede eliminar'))
  expect(await metrics()).toEqual([weight, other])
})

it('Notes about a client are sent to his trainers, but not to him', async () => {
  await owner.call('updateGoal', client.id, 'No hablarle de la báscula')
  await collaborator.subscribe('clientProfileByID', client.id)
  await client.subscribe('clientProfileByUserIdEvolution', client.accountId)
  const seenBy = ({ cache }: typeof client) => cache.collection('clients').get(client.id)?.evolution

  expect(seenBy(collaborator)?.goalText).toBe('No hablarle de la báscula')
  expect(seenBy(client)).toEqual({ metrics: await metrics() })
})
