import { expect, it } from 'vitest'
import { unique } from '../support'
import { longAgo, refused, testTeam } from '../team'

const { owner, client } = await testTeam()

it('The page shows a change at once, and undoes it if the server refuses it', async () => {
  const closings = [await owner.subscribe('account'), await owner.subscribe('professionalProfile', owner.accountId)]
  const record = () => owner.cache.collection('professionals').get(owner.id)
  const names = () => record()?.customMetrics?.map(({ name }) => name) ?? []
  const before = names()
  const metric = (name: string) => ({ id: unique('metric'), name, unit: 'kg', date: longAgo })

  let answered = false
  const saved = owner.call('newCustomMetricForProfessional', metric('Cintura')).then(() => (answered = true))
  await Promise.resolve()
  expect([names(), answered]).toEqual([[...before, 'Cintura'], false])
  await saved
  expect(names()).toEqual([...before, 'Cintura'])

  const tooLong = 'x'.repeat(1000)
  const calling = owner.call('newCustomMetricForProfessional', metric(tooLong))
  await Promise.resolve()
  expect(names()).toContain(tooLong)
  await expect(calling).rejects.toHaveProperty('reason')
  expect(names()).toEqual([...before, 'Cintura'])
  closings.forEach((close) => close())
})

it('The page cannot call functions that are only for the server', async () => {
  for (const name of ['NtfGeneric', 'recalculateComplianceClient', 'insertRecentTask']) {
    await expect(owner.connection.call(name, [client.id])).rejects.toMatchObject(refused('se ha actualizado'))
  }
})
