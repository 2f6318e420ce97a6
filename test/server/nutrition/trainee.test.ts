import { expect, it } from 'vitest'
import { refused, testTeam } from '../team'

const plan = { _id: 'plan1', name: 'Volumen', description: '', meals: [] }
const { db, owner, collaborator, stranger, client, newClient, insert } = await testTeam({
  owner: { preferences: { print: { workout: true, nutriPlan: false } } },
  client: { nutrition: { plan: [plan] } },
})

const archive = (clientId: string, archived: boolean) =>
  db.clients.update(clientId, ({ subscriptionData }) => void (subscriptionData.archived = archived || undefined))

async function addRecipe(by: typeof owner, name: string): Promise<string> {
  const team = by === stranger ? by.id : owner.id
  const photo = await insert('Images', { name, meta: { type: 'recipePhoto', team } })
  return by.call('addRecipePrivate', { name, description: '', tags: [], url: false, images: [photo] })
}

it('A client gets his plans, and his team\'s recipes with their photos, but not while he is archived', async () => {
  await addRecipe(collaborator, 'Crema')
  await addRecipe(stranger, 'Ajena')
  await owner.call('removeRecipe', await addRecipe(owner, 'Retirada'))
  for (const name of ['recipesClient', 'clientProfileByUserIdNutri', 'clientProfile'] as const) {
    await client.subscribe(name, client.accountId)
  }
  await client.subscribe('allRecipesImages')

  const held = () => ({
    plans: client.cache.collection('clients').get(client.id)?.nutrition?.plan,
    recipes: client.cache.collection('recipes').find().map(({ name }) => name),
    photos: client.cache.collection('Images').find().map(({ name }) => name),
  })
  const all = { plans: [plan], recipes: ['Crema'], photos: ['Crema'] }
  expect(held()).toEqual(all)
  await archive(client.id, true)
  await expect.poll(held).toEqual({ recipes: [], photos: [] })
  await archive(client.id, false)
  await expect.poll(held).toEqual(all)
})

it('A client can mail himself his plan only if his trainer allows it, and not while he is archived', async () => {
  const eva = await newClient('Eva')
  const ask = (page = eva) => page.call('sendPrint', eva.id, owner.id, 'Hoja', 'Volumen', 'nutriPlan')
  await expect(ask()).rejects.toMatchObject(refused('no permite imprimir'))
  await ask(owner)

  await owner.call('printConfig', false, true)
  await ask()
  await expect(eva.call('sendPrint', eva.id, owner.id, 'Hoja', 'Pierna')).rejects.toMatchObject(refused('no permite'))
  await archive(eva.id, true)
  await expect(ask()).rejects.toMatchObject(refused('ha caducado'))
})

it.each([
  [{ name: ' ' }, 'necesita un nombre'],
  [{ url: 'javascript:alert(1)' }, 'empiece por http'],
])('A recipe with %j is refused', async (given, reason) => {
  const recipe = { name: 'Crema', description: '', tags: [], url: '', images: false as const, ...given }
  await expect(owner.call('addRecipePrivate', recipe)).rejects.toMatchObject(refused(reason))
})
