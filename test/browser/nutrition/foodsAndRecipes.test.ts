import { readFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { catalogueFood, completeCatalogue } from '@/server/nutrition/catalogue'
import { memberPassword } from '../../server/support'
import { keptDraft, seeSuccess } from '../gestures'
import { browserTeam, lineFaults, signIn } from '../support'
import { flawsOf } from '../walk/flaws'

const fruit = catalogueFood('Fruta')
const foodInTheMeal = [{ ...fruit, valuesQuantity: { ...fruit, quantity: '250' } }]
const planOf = (_id: string, mealName: string) =>
  ({ _id, name: 'Semana', description: '', meals: [{ mealId: 1, mealName, foodInTheMeal }] })

const { server, db, owner, client, newClient, open } = await browserTeam({
  owner: { preferences: { print: { workout: false, nutriPlan: true } } },
  client: { nutrition: { plan: [planOf('plan1', 'Desayuno'), planOf('plan2', 'Merienda')] } },
})
await completeCatalogue(server.services)

it('A trainer reads a food of the catalogue, and writes, changes and deletes one of his own', async () => {
  const page = await open(owner, '/libreria/alimentos', { width: 1280 })
  const dialog = page.locator('#newFoodModal')
  const search = page.getByPlaceholder('Busca alimentos')
  await page.getByRole('button', { name: 'Última página' }).click()
  await page.getByText(/al (\d+) de un total de \1 alimentos/).waitFor()
  await page.getByRole('button', { name: 'Primera página' }).click()
  await page.getByText('Mostrando del 1 al 15').waitFor()
  await search.fill('batata')
  await page.getByRole('button', { name: 'Boniato crudo', exact: true }).waitFor()
  await search.fill('platano')
  await page.getByRole('button', { name: 'Plátano', exact: true }).click()
  await dialog.locator('#readonlyMsg').waitFor()
  expect(await dialog.locator('#foodEnergy').isEditable()).toBe(false)
  await page.keyboard.press('Escape')
  await search.fill('')

  await page.getByRole('button', { name: 'Añadir alimento' }).click()
  await dialog.locator('#newFoodType').selectOption({ label: 'Genérico (Listado de opciones)' })
  const typed = { Name: 'Cereal', Energy: '120', Protein: '3,5', Carbs: '20', Fat: '-2', Fiber: '0' }
  for (const [field, text] of Object.entries(typed)) await dialog.locator(`#food${field}`).fill(text)
  for (const grams of ['30', '40', '50']) {
    await dialog.locator('#newfoodOptionName').fill('Arroz')
    await dialog.locator('#newfoodOptionValue').fill(grams)
    if (grams === '50') await dialog.getByRole('button', { name: '+ Añadir' }).dblclick()
    else await page.keyboard.press('Enter')
  }
  await dialog.getByLabel('Quitar Arroz').first().click()
  await dialog.locator('#saveFoodBtn').click()
  await dialog.getByText('El mínimo es 0').waitFor()
  expect(await flawsOf(page)).toEqual([])
  await dialog.locator('#foodFat').fill('2')
  // An option that is typed but not added is saved too.
  await dialog.locator('#newfoodOptionName').fill('Pasta')
  await dialog.locator('#saveFoodBtn').click()
  await seeSuccess(page, 'Alimento añadido con éxito')
  const { _id, options, ...stored } = (await db.food.findOne({ owner: owner.id }))!
  expect(stored).toMatchObject({ type: 'generic', energy: '120', protein: '3.5', carbs: '20', fat: '2', fiber: '0' })
  expect(options?.map((each) => each.optionName + each.optionValue)).toEqual(['Arroz40', 'Arroz50', 'Pasta'])

  // The new food is listed, whatever kind is selected. If the record changes, typed values stay and others follow.
  await page.getByRole('button', { name: 'Cereal', exact: true }).click()
  await dialog.locator('#foodEnergy').fill('130')
  await db.food.update(_id, (food) => Object.assign(food, { energy: 1, protein: '4.5' }))
  await page.locator(`[data-row-id="${_id}"]`).getByText('1 kcal').waitFor()
  await dialog.locator('#saveFoodBtn').click()
  await seeSuccess(page, 'Alimento actualizado con éxito')
  expect(await db.food.get(_id)).toMatchObject({ energy: '130', protein: '4.5', options })

  await page.getByLabel('Acciones: Cereal', { exact: true }).click()
  await page.getByRole('menuitem', { name: 'Eliminar' }).click()
  await page.getByRole('button', { name: 'Si, eliminar' }).click()
  await page.locator(`[data-row-id="${_id}"]`).waitFor({ state: 'detached' })
})

it('A food that is created from a plan\'s picker is listed there at once, whatever kind is selected', async () => {
  const page = await open(owner, '/libreria/nutricion', { width: 1280 })
  await page.getByRole('button', { name: '+ Crear nuevo' }).click()
  await page.getByRole('button', { name: 'Añadir alimentos' }).click()
  await page.getByText('Suplementos').click()
  await page.getByPlaceholder('Busca alimentos por nombre').fill('Horchata')
  await page.getByText('No hay alimentos que mostrar').waitFor()
  await page.getByRole('button', { name: 'Crear nuevo alimento' }).click()
  await page.locator('#foodName').fill('Leche de chufa')
  for (const field of ['Energy', 'Protein', 'Carbs', 'Fat', 'Fiber']) await page.locator(`#food${field}`).fill('1')
  await page.locator('#saveFoodBtn').click()
  await page.getByRole('button', { name: 'Añadir Leche de chufa' }).click()
  await page.getByLabel('Gramos de Leche de chufa').waitFor()
})

it('A trainer writes a recipe with photos, and his client finds it in the book', async () => {
  await owner.call('addRecipePrivate', { name: 'Crema', description: '', tags: ['Cena'], url: false, images: false })
  const page = await open(owner, '/libreria/recetas', { width: 1280 })
  const dialog = page.locator('#viewRecipeModal')
  await page.getByRole('button', { name: 'Añadir receta' }).click()
  await dialog.locator('#name').fill('Tortitas (dulces)')
  // Enter does not save a recipe that has only a name.
  await dialog.locator('#name').press('Enter')
  await dialog.getByLabel('Subir imagen').check()
  const upright = readFileSync('server/demo/pictures/progress/javier-1-front.jpg')
  const photo = { name: 'foto.jpg', mimeType: 'image/jpeg', buffer: upright }
  await dialog.locator('#inputTags').fill('Desayuno')
  for (const slot of [1, 3]) await dialog.locator(`#filestylePhotoRecipe${slot}`).setInputFiles(photo)
  await dialog.locator('#saveBtnModal').click()
  await seeSuccess(page, 'Receta creada con éxito')

  const phone = await open(client, '/nutricion')
  const cards = phone.locator('.found h2')
  await phone.getByText('Acceder al libro de recetas').click()
  await expect.poll(() => cards.count()).toBe(2)
  await phone.locator('#selectFindTags').click()
  await phone.getByRole('option', { name: 'Cena' }).click()
  await expect.poll(() => cards.allTextContents()).toEqual(['Crema'])
  await phone.getByLabel('Quitar Cena').click()
  await phone.locator('#search').fill('(DUL')
  await expect.poll(() => cards.allTextContents()).toEqual(['Tortitas (dulces)'])
  await cards.click()
  await phone.getByLabel('Next').click()
  await phone.locator('[aria-label="Foto 2"][aria-current="true"]').waitFor()
  const picture = phone.getByAltText('1 slide')
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(480)
  const cut = ({ naturalWidth, naturalHeight, width, height }: HTMLImageElement) =>
    Math.abs(naturalWidth / naturalHeight - width / height)
  expect(await picture.evaluate(cut)).toBeLessThan(0.02)
  await picture.click()
  await phone.getByRole('dialog').getByLabel('Cerrar').click()

  await page.getByRole('button', { name: 'Tortitas (dulces)' }).click()
  await dialog.locator('#deleteBtnModal').click()
  await page.getByRole('button', { name: 'Si, eliminar' }).click()
  await phone.getByText('Esta receta no está disponible').waitFor()
})

it('A photo chosen for a new recipe is shown again after a reload', async () => {
  const page = await open(owner, '/libreria/recetas')
  const dialog = page.locator('#viewRecipeModal')
  const begin = () => page.getByRole('button', { name: 'Añadir receta' }).click()
  await begin()
  await dialog.getByLabel('Subir imagen').check()
  await dialog.locator('#filestylePhotoRecipe1').setInputFiles('server/demo/pictures/crema.jpg')
  await keptDraft(page, '"images":["')
  await page.reload()
  await begin()
  await expect.poll(() => dialog.locator('#photoRecipe1').getAttribute('src')).toContain('/files/Images/')
})

it('A trainer whose open recipe is deleted on another device is told so, and saving creates it again', async () => {
  await owner.call('addRecipePrivate', { name: 'Gazpacho', description: '', tags: [], url: false, images: false })
  const page = await open(owner, '/libreria/recetas')
  const dialog = page.locator('#viewRecipeModal')
  await page.getByRole('button', { name: 'Gazpacho' }).click()
  await dialog.locator('#description').fill('Muy frío')
  const recipe = () => db.recipes.findOne({ name: 'Gazpacho', removed: false })
  const { _id } = (await recipe())!
  await owner.call('removeRecipe', _id)
  await page.getByText(/^Se ha eliminado esta receta en otro dispositivo.*Lo que has cambiado/s).waitFor()
  await page.getByRole('button', { name: 'Seguir editando' }).click()
  await dialog.getByText('Se ha eliminado esta receta en otro dispositivo').waitFor()
  await dialog.locator('#saveBtnModal').click()
  await expect.poll(recipe).toMatchObject({ description: 'Muy frío' })
})

it('Deleting a recipe in its editor asks about no draft, and one deleted elsewhere closes with a message', async () => {
  const names = ['Propia', 'Leída']
  for (const name of names) {
    await owner.call('addRecipePrivate', { name, description: '', tags: [], url: false, images: false })
  }
  const page = await open(owner, '/libreria/recetas')
  const dialog = page.locator('#viewRecipeModal')
  const [own, read] = names.map((name) => page.getByRole('button', { name }))
  await own!.click()
  await dialog.locator('#description').fill('Muy frío')
  await dialog.locator('#deleteBtnModal').click()
  await page.getByRole('button', { name: 'Si, eliminar' }).click()
  await page.getByText('La receta se ha eliminado correctamente').waitFor()
  await dialog.waitFor({ state: 'hidden' })

  await read!.click()
  await dialog.locator('#description').waitFor()
  await owner.call('removeRecipe', (await db.recipes.findOne({ name: 'Leída' }))!._id)
  await page.getByText('Se ha eliminado esta receta en otro dispositivo.', { exact: true }).waitFor()
  await dialog.waitFor({ state: 'hidden' })
})

it('A recipe whose new name no longer matches the search is not reported as deleted, nor saved twice', async () => {
  const id = await owner.call('addRecipePrivate', {
    name: 'Crema de calabaza', description: '', tags: [], url: false, images: false,
  })
  const page = await open(owner, '/libreria/recetas')
  const dialog = page.locator('#viewRecipeModal')
  await page.locator('#search').fill('Crema de')
  await page.getByRole('button', { name: 'Crema de calabaza' }).click()
  await dialog.locator('#description').fill('Con jengibre')
  const renamed = { name: 'Sopa naranja', description: '', tags: [], url: false as const, images: false as const }
  await owner.call('updateRecipe', renamed, id)
  await expect.poll(() => dialog.locator('#name').inputValue()).toBe('Sopa naranja')
  await dialog.locator('#saveBtnModal').click()
  await seeSuccess(page, 'Receta actualizada con éxito')
  expect(await page.getByText('Se ha eliminado').count()).toBe(0)
  expect(await db.recipes.find({ name: 'Sopa naranja' })).toMatchObject([{ _id: id, description: 'Con jengibre' }])
})

it('A change saved offline to a recipe that is deleted meanwhile becomes the draft of a new recipe', async () => {
  const written = { name: 'Salmorejo', description: '', tags: [], url: false as const, images: false as const }
  const id = await owner.call('addRecipePrivate', written)
  const page = await open(owner, '/libreria/recetas', { expected: lineFaults })
  const dialog = page.locator('#viewRecipeModal')
  await page.getByRole('button', { name: 'Salmorejo' }).click()
  await dialog.locator('#description').fill('Muy espeso')
  await page.context().setOffline(true)
  await dialog.locator('#saveBtnModal').click()
  await dialog.waitFor({ state: 'hidden' })
  await owner.call('removeRecipe', id)
  await page.context().setOffline(false)
  await page.getByText('te espera al crear otro elemento').waitFor()
  await page.getByRole('button', { name: 'Añadir receta' }).click()
  await dialog.getByText('No se guardó').waitFor()
  await dialog.locator('#saveBtnModal').click()
  await expect.poll(() => db.recipes.findOne({ name: 'Salmorejo', removed: false }))
    .toMatchObject({ description: 'Muy espeso' })
})

it('The next client who signs in on the same page does not see the plan of the one before', async () => {
  const next = await newClient('Eva')
  const page = await open(client, '/nutricion')
  // Without a reload, which would clear everything anyway.
  const goTo = (path: string) => page.evaluate((to) => {
    history.pushState(null, '', to)
    dispatchEvent(new PopStateEvent('popstate'))
  }, path)
  await page.getByRole('button', { name: 'Semana' }).last().click()
  await page.getByRole('heading', { name: 'Merienda' }).waitFor()

  await goTo('/opciones-cliente')
  await page.getByRole('button', { name: 'Cerrar sesión' }).click()
  await signIn(page, next.email, memberPassword)
  await page.waitForURL('**/dashboard-cliente')
  await goTo('/nutricion/ver-plan')
  await page.getByText('No tienes disponible el plan nutricional').waitFor()
  expect(await page.getByText('Merienda').count()).toBe(0)
})

it('A client reads the plan that he has chosen and has it mailed, until he is archived', async () => {
  const mails = vi.spyOn(server.services.mail, 'send')
  const page = await open(client, '/nutricion')
  await page.getByRole('button', { name: 'Semana' }).last().click()
  await page.getByRole('heading', { name: 'Merienda' }).waitFor()
  await page.getByText('Ver opciones').click()
  await page.getByText('Plátano - 60g').waitFor()
  expect(await flawsOf(page)).toEqual([])
  await page.keyboard.press('Escape')

  await page.locator('#printNutriPlan').click()
  await page.getByRole('button', { name: 'Continuar' }).click()
  await seeSuccess(page, 'El plan de nutrición se ha enviado')
  expect(mails.mock.lastCall?.[0])
    .toMatchObject({ to: client.email, subject: 'Semana', text: expect.stringContaining('Plátano - 150g') })

  await db.clients.update(client.id, ({ subscriptionData }) => void (subscriptionData.archived = true))
  await page.getByText('Tu suscripción ha caducado').waitFor()
  expect(await page.getByText('Merienda').count()).toBe(0)
})
