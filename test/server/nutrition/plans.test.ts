import { expect, it } from 'vitest'
import { refused, testTeam } from '../team'
import { oats, writtenPlan } from './writtenPlan'

const { db, owner, collaborator, stranger, absentClient } = await testTeam()

const plansOf = async (clientId: string) => (await db.clients.get(clientId))?.nutrition?.plan ?? []

it('The server sets the owner of a plan, and calculates its totals, whatever the page sends', async () => {
  const claimed = writtenPlan({ owner: stranger.id, team: stranger.id, public: true }, [oats('37.5'), oats(100)])
  const id = await collaborator.call('addNutritionPlanPrivate', claimed)

  expect(id).not.toBe(claimed._id)
  expect(await db.nutritionPlans.get(id)).toMatchObject({
    owner: collaborator.id, ownerName: 'Diego Gil', team: owner.id, public: false, removed: false,
    valuesTarget: { energy: 1940 },
    valuesPlan: {
      currentEnergy: '508.75', currentProtein: '18.56', currentCarbs: '79.75', currentFat: '9.63',
      currentFiber: '13.75',
    },
    meals: [{
      foodInTheMeal: [
        { valuesQuantity: { quantity: '37.5', energy: '138.75' } },
        { valuesQuantity: { quantity: 100, energy: 370, protein: '13.5' } },
      ],
    }],
  })

  await collaborator.call('updateNutritionPlan', { ...claimed, meals: [] }, id)
  expect(await db.nutritionPlans.get(id))
    .toMatchObject({ owner: collaborator.id, public: false, meals: [], valuesPlan: { currentEnergy: 0 } })
})

const aiming = (protein: number) => ({ valuesTarget: { ...writtenPlan().valuesTarget, protein } })

it.each([
  ['El nombre está vacío', writtenPlan({ name: '' })],
  ['Los objetivos', writtenPlan(aiming(-1))],
  ['Los objetivos', writtenPlan(aiming(15_000))],
  ['La cantidad de «Avena»', writtenPlan({}, [oats('-50')])],
  ['La cantidad de «Avena»', writtenPlan({}, [oats('50000')])],
  ['La cantidad de «Avena»', writtenPlan({}, [oats('un poco')])],
  ['Los valores de «Avena»', writtenPlan({}, [oats(100, { fat: -7 })])],
  ['Los valores de «Avena»', writtenPlan({}, [oats(100, { energy: '3700' })])],
])('A plan with impossible values is refused: %s (%#)', async (reason, plan) => {
  const clientId = await absentClient('Eva')
  await expect(owner.call('addNutritionPlanToClient', plan, clientId)).rejects.toMatchObject(refused(reason))
  await expect(owner.call('addNutritionPlanPrivate', plan)).rejects.toMatchObject(refused(reason))
  expect(await plansOf(clientId)).toEqual([])
})

it('A client\'s plans keep their order when they are changed, even by two trainers at the same moment', async () => {
  const clientId = await absentClient('Eva', [collaborator])
  const give = (trainer: typeof owner, _id: string, name: string) =>
    trainer.call('addNutritionPlanToClient', writtenPlan({ _id, name, owner: owner.id }), clientId)
  const names = async () => (await plansOf(clientId)).map(({ name }) => name)

  await give(owner, 'plan1', 'A')
  await give(owner, 'plan2', 'B')
  await Promise.all([give(collaborator, 'plan3', 'C'), give(owner, 'plan1', 'A2')])
  expect(await names()).toEqual(['A2', 'B', 'C'])
  expect((await plansOf(clientId))[0]).not.toHaveProperty('owner')

  await owner.call('removeNutritionPlanToClient', clientId, 'plan2')
  expect(await names()).toEqual(['A2', 'C'])
})

it('The author of a shared plan can remove it, but cannot change it', async () => {
  const id = await owner.call('addNutritionPlanPrivate', writtenPlan())
  await db.nutritionPlans.update(id, (plan) => void (plan.public = true))
  await stranger.subscribe('allNutritionPlans')
  const seen = () => stranger.cache.collection('nutritionPlans').get(id)
  expect(seen()).toMatchObject({ outline: { meals: [{ mealName: 'Desayuno' }], drawsOnCatalogue: false } })
  expect(seen()).not.toHaveProperty('meals')
  const close = await stranger.subscribe('nutritionPlanById', id)
  expect(seen()?.meals).toHaveLength(1)
  close()

  await expect(owner.call('updateNutritionPlan', writtenPlan(), id)).rejects.toMatchObject(refused('has creado tú'))
  await expect(stranger.call('removeNutritionPlan', id)).rejects.toMatchObject(refused('has creado tú'))
  await owner.call('removeNutritionPlan', id)
  await expect.poll(seen).toBeUndefined()
})
