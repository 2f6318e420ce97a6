import { expect, it } from 'vitest'
import { inOrder } from '@/both/platform/order'
import { finder } from '@/both/platform/search'
import type { FoodOption } from '@/collections/nutrition'
import { catalogue, catalogueFood, completeCatalogue } from '@/server/nutrition/catalogue'
import { id } from '@/server/platform/arguments'
import { refused, testTeam } from '../team'

const { server, db, owner, collaborator, stranger, insert, newOwner } = await testTeam()
await completeCatalogue(server.services)

const byId = (a: { _id: string }, b: { _id: string }) => (a._id < b._id ? -1 : 1)

const usual = { name: 'Pan', energy: '250', fat: '2', carbs: '47', protein: '9.5', fiber: '0', options: [] }
function written(given: Partial<Omit<typeof usual, 'options'> & { options: FoodOption[] }> = {}) {
  const { name, energy, fat, carbs, protein, fiber, options } = { ...usual, ...given }
  return [name, energy, fat, carbs, protein, fiber, 'specific', options] as const
}

it('The whole food catalogue is stored, and a later start adds no duplicates, but updates changed foods', async () => {
  expect(catalogueFood('Pollo asado con piel'))
    .toMatchObject({ _id: 'korvana-pollo-asado-con-piel', energy: 213, protein: 28.9, carbs: 2.1, fat: 9.88, fiber: 0 })
  expect(catalogueFood('Fruta').options).toContainEqual({ optionName: 'Plátano', optionValue: '60' })
  const isSound = ({ _id, energy, protein, carbs, fat, fiber }: (typeof catalogue)[number]) =>
    id.safeParse(_id).success && [energy, protein, carbs, fat, fiber].every(Number.isFinite)
  expect(catalogue.filter((food) => !isSound(food))).toEqual([])

  const kiwi = catalogueFood('Kiwi')
  await db.food.update(kiwi._id, (food) => Object.assign(food, { energy: 605, otherNames: 'fresa' }))
  await insert('food', { ...kiwi, _id: 'korvana-melon', name: 'Melón' })
  await completeCatalogue(server.services)
  const stored = await db.food.find({ ownerName: 'Korvana', removed: false })
  const ofCatalogue = stored.filter(({ _id }) => _id.startsWith('korvana-'))
  expect(ofCatalogue.toSorted(byId)).toMatchObject(catalogue.toSorted(byId))
  expect((await db.food.get(kiwi._id))!.otherNames).toBeUndefined()
})

it.each([
  'huevos', 'aceite oliva', 'pechuga pollo', 'bacon', 'batata', 'jamón york', 'mantequilla de cacahuete',
  'leche de avena', 'macarrones', 'papas', 'plátanos', 'nueces', 'lata de atún', 'patata hervida', 'picada ternera',
  'tomate frito', 'pan tostado', 'queso crema', 'yogures', 'frijoles', 'coca cola', 'claras',
  'yogurt griego', 'mozarella', 'cocacola', 'leche de soya', 'quinua',
])('A search for "%s" finds a food of the catalogue', (typed) => {
  expect(catalogue.filter(finder(typed))).not.toEqual([])
})

it('The values of a new food are stored under their own names, and its author is taken from the login', async () => {
  const foodId = await collaborator.call('addFood', ...written())
  expect(await db.food.get(foodId))
    .toMatchObject({ ...usual, owner: collaborator.id, team: owner.id, ownerName: 'Diego Gil', public: false })
})

it.each([
  [{ name: ' ' }, 'necesita un nombre'],
  [{ energy: '2500' }, 'La energía'],
  [{ fat: '-1' }, 'Las grasas'],
  [{ carbs: '1,5' }, 'Los carbohidratos'],
  [{ protein: '1.234' }, 'Las proteínas'],
  [{ fiber: '' }, 'La fibra'],
  [{ protein: '80', carbs: '80' }, 'suman más de 100 g'],
  [{ options: [{ optionName: 'Arroz', optionValue: '-30' }] }, 'una equivalencia'],
])('A food with %j is refused', async (given, reason) => {
  const foodId = await owner.call('addFood', ...written())
  await expect(owner.call('addFood', ...written(given))).rejects.toMatchObject(refused(reason))
  await expect(owner.call('updateFood', foodId, ...written(given))).rejects.toMatchObject(refused(reason))
})

it('Nobody can change a shared food, and only its author can remove it', async () => {
  const shared = await insert('food', { name: 'Mía', owner: owner.id, team: owner.id, public: true })
  const notYours = refused('lo que has creado tú')
  await expect(owner.call('updateFood', shared, ...written())).rejects.toMatchObject(notYours)
  await expect(owner.call('removeFood', catalogueFood('Kiwi')._id)).rejects.toMatchObject(notYours)
  await expect(stranger.call('removeFood', shared)).rejects.toMatchObject(notYours)
  await owner.call('removeFood', shared)
  expect(await db.food.get(shared)).toMatchObject({ removed: true })
})

it('The food picker gets the first matches of one kind by name, and ignores accents', async () => {
  const trainer = await newOwner('Eva')
  await trainer.call('addFood', ...written({ name: 'Batido de plátano' }))
  await trainer.call('addFood', 'Plátano en polvo', '1', '0', '0', '0', '0', 'supplement', [])
  await trainer.call('removeFood', await trainer.call('addFood', ...written({ name: 'Antiguo plátano' })))
  await stranger.call('addFood', ...written({ name: 'Ajeno plátano' }))
  await trainer.subscribe('allFoodforTrainer', 2, 'platano', true, undefined, 'specific')
  expect(inOrder(trainer.cache.collection('food').find(), 'name').map(({ name }) => name))
    .toEqual(['Batido de plátano', 'Plátano'])
})
