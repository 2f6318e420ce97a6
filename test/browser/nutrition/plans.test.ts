import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { catalogueFood, completeCatalogue } from '@/server/nutrition/catalogue'
import { oats, writtenPlan } from '../../server/nutrition/writtenPlan'
import { clickOn, press } from '../gestures'
import { browserTeam, lineFaults } from '../support'
import { flawsOf } from '../walk/flaws'

const { server, db, owner, collaborator, newClient, absentClient, open } = await browserTeam()
await completeCatalogue(server.services)

const shows = (place: Locator, text: string) => expect.poll(() => place.textContent()).toContain(text)

async function addFood(page: Page, meal: number, typed: string, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Añadir alimentos' }).nth(meal).click()
  await page.getByPlaceholder('Busca alimentos por nombre').fill(typed)
  await press(page, `Añadir ${name}`)
}

it('A trainer adds foods by the keyboard, and removes one with each press on a cross', async () => {
  const page = await open(owner, '/libreria/nutricion', { width: 1280, height: 1100 })
  await press(page, '+ Crear nuevo')
  await page.getByLabel('Nombre de la comida').click()
  await page.keyboard.type('Desayuno')
  expect(await page.getByLabel('Nombre de la comida').inputValue()).toBe('Desayuno')
  await press(page, 'Añadir alimentos')
  for (const typed of ['platano', 'nueces', 'copos avena', 'huevo', 'aceite oliva', 'zzz']) {
    await page.keyboard.type(typed)
    await page.keyboard.press('Enter')
    if (typed === 'zzz') break
    await page.locator('.quantity input:focus').waitFor()
    await page.keyboard.press('Enter')
  }
  await page.getByText('No hay alimentos que mostrar').waitFor()
  await press(page, 'Crear nuevo alimento')
  expect(await page.locator('#foodName').inputValue()).toBe('zzz')
  await page.locator('#newFoodModal').getByRole('button', { name: 'Cerrar' }).click()
  await page.keyboard.press('Escape')

  const foods = page.locator('.food-row')
  expect(await foods.count()).toBe(5)
  await clickOn(page.getByRole('button', { name: /^Quitar/ }).first(), 4, 300)
  expect(await foods.count()).toBe(1)

  // Enter continues with the kind of food that was chosen last.
  await press(page, 'Añadir alimentos')
  await page.getByText('Alimentos genéricos', { exact: true }).click()
  await page.getByPlaceholder('Busca alimentos por nombre').fill('fruta')
  await page.keyboard.press('Enter')
  await page.locator('.quantity input:focus').waitFor()
  await page.keyboard.press('Enter')
  expect(await page.getByLabel('Alimentos genéricos').isChecked()).toBe(true)
})

it('A trainer writes a plan with targets, sorts its meals and foods, copies it, and deletes the copy', async () => {
  const page = await open(owner, '/libreria/recetas', { width: 1280, height: 1100 })
  await page.getByRole('link', { name: 'Planes nutricionales' }).click()
  const editor = page.locator('#newNutritionModal')
  await press(page, '+ Crear nuevo')
  await shows(page.locator('#planEnergy'), '0 / 0 kcal')
  for (const [id, grams] of Object.entries({ targetProtein: '150', targetCarbs: '200.9', targetFats: '60' })) {
    await page.locator(`#${id}`).fill(grams)
  }
  await shows(editor, 'Total de calorias: 1940 kcal')
  await shows(editor, 'Carbohidratos - 41%')

  await press(page, 'Añadir alimentos')
  const listed = page.locator('#foodList li')
  await expect.poll(() => listed.count()).toBe(20)
  await listed.last().scrollIntoViewIfNeeded()
  await page.locator('#foodList').evaluate((list) => list.scrollBy(0, 1000))
  await expect.poll(() => listed.count()).toBe(40)
  expect(await flawsOf(page)).toEqual([])
  await page.keyboard.press('Escape')

  // 90.5 kcal and 900 kcal in 100 g
  await addFood(page, 0, 'platano', 'Plátano')
  await addFood(page, 0, 'platano', 'Plátano')
  await addFood(page, 0, 'oliva virgen', 'Aceite de oliva virgen extra')
  await addFood(page, 0, 'nueces', 'Nueces')
  await page.getByRole('button', { name: 'Mover Nueces' }).press('ArrowUp')
  await page.getByRole('button', { name: 'Quitar Nueces' }).dblclick()
  await page.getByLabel('Gramos de Aceite').fill('1.000')
  await page.getByLabel('Gramos de Aceite').press('Tab')
  expect(await page.getByLabel('Gramos de Aceite').inputValue()).toBe('1000')
  await page.getByLabel('Gramos de Aceite').fill('70')
  await page.getByLabel('Gramos de Plátano').last().fill('-50')
  await press(page, 'Guardar')
  await shows(editor, 'El nombre está vacío')
  await shows(editor, 'Escribe entre 0 y 10.000 gramos')
  await page.getByLabel('Gramos de Plátano').last().fill('50,0')
  await page.getByLabel('Nombre del plan').fill('Volumen')
  await shows(page.locator('#planEnergy'), '765.75 / 1940 kcal')
  expect(await page.locator('#gaugeFat .bar').getAttribute('stroke')).toBe('#ff0000')

  await press(page, '+ Añadir nueva comida')
  await page.getByLabel('Nombre de la comida').last().fill('Cena')
  await page.getByRole('button', { name: 'Mover Cena' }).press('ArrowUp')
  // A food moves within its meal, by keys or by the mouse, and the meal stays.
  await page.getByRole('button', { name: 'Mover Aceite' }).press('ArrowUp')
  await page.getByRole('button', { name: 'Mover Plátano' }).last().hover()
  await page.mouse.down()
  const top = (await page.locator('.food-row').first().boundingBox())!
  await page.mouse.move(top.x + 14, top.y + 4, { steps: 20 })
  await expect.poll(() => page.locator('.food-row input').first().inputValue()).toBe('50,0')
  await page.mouse.up()
  expect(await flawsOf(page)).toEqual([])

  await page.evaluate(() => history.back())
  await press(page, 'Seguir editando')
  await press(page, 'Guardar')
  await shows(page.locator('#plan-grid'), '765.75 kcal')
  const storedMeals = async () => (await db.nutritionPlans.findOne({ owner: owner.id }))?.meals
    .map((meal) => [meal.mealName, ...meal.foodInTheMeal.map((food) => food.valuesQuantity.quantity)])
  await expect.poll(storedMeals).toEqual([['Cena'], ['Comida 1', '50', 100, '70']])

  await press(page, 'Acciones: Volumen')
  await page.getByRole('menuitem', { name: 'Duplicar' }).click()
  await expect.poll(() => page.getByLabel('Nombre del plan').inputValue()).toBe('Volumen - copia')
  await press(editor, 'Eliminar')
  await press(page, 'Si, eliminar')
  await editor.waitFor({ state: 'hidden' })
  await shows(page.locator('#plan-grid'), 'de un total de 1 planes')
})

it('A trainer edits, prints and removes the plan that is shown, even if the client\'s record changes', async () => {
  const clientId = await absentClient('Eva')
  const options = [{ optionName: 'Pasta', optionValue: '' }, { optionName: 'Arroz', optionValue: '30' }]
  const { _id } = catalogueFood('Copos de avena')
  const second = writtenPlan({ _id: 'plan2', name: 'Descanso' }, [oats('150', { _id, type: 'generic', options })])
  for (const plan of [writtenPlan(), second]) await owner.call('addNutritionPlanToClient', plan, clientId)
  const stored = async () => (await db.clients.get(clientId))?.nutrition?.plan
    ?.map(({ name, valuesPlan }) => `${name} ${valuesPlan.currentEnergy}`)

  const page = await open(owner, `/clientes/${clientId}/nutricion`, { width: 1280, height: 900 })
  await page.getByRole('tab', { name: 'Descanso' }).click()
  await press(page, 'Editar')
  await page.getByLabel('Nombre del plan').fill('Descartado')
  await press(page, 'Cancelar')
  await press(page, 'Descartar')
  await press(page, 'Editar')
  await page.getByLabel('Gramos de Avena').fill('200')
  await shows(page.locator('#assignNutritionToClient'), 'IMB:')
  await db.clients.update(clientId, ({ evolution }) => void (evolution.height = '181'))
  await shows(page.locator('#assignNutritionToClient'), '181 cm')
  await press(page, 'Guardar')
  await expect.poll(stored).toEqual(['Volumen 185.00', 'Descanso 740.00'])

  // By the browser's own command
  const sheet = page.locator('#printnutritionplan')
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  await shows(sheet, '* Por cada 200gr de AvenaPastaArroz - 60g')
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  expect(await sheet.count()).toBe(0)

  await page.evaluate(() => void (window.print = () => void dispatchEvent(new Event('beforeprint'))))
  for (const [answer, hasFigures] of [['Si, imprimir', true], ['No, imprimir', false]] as const) {
    await press(page, 'Imprimir o enviar')
    await page.getByRole('menuitem', { name: 'Imprimir plan' }).click()
    await press(page, answer)
    await expect.poll(async () => (await sheet.textContent())?.includes('740.00')).toBe(hasFigures)
    expect((await sheet.textContent())?.includes('Ciqual')).toBe(hasFigures)
    await shows(sheet, '* Por cada 200gr de AvenaPastaArroz - 60g')
  }

  await press(page, 'Desasignar plan')
  await press(page, 'Si, eliminar')
  await expect.poll(stored).toEqual(['Volumen 185.00'])
})

it('On a phone a trainer gives a client a copy of a colleague\'s plan, which itself does not change', async () => {
  const libraryId = await collaborator.call('addNutritionPlanPrivate', writtenPlan({ name: 'De Diego' }))
  const clientId = await absentClient('Eva')
  const page = await open(owner, `/clientes/${clientId}/nutricion`)
  await page.getByRole('link', { name: 'Añadir nuevo plan' }).click()
  const search = page.getByPlaceholder('Busca planes por nombre o descripción')
  await search.fill('diego adelgazar')
  await shows(page.locator('#plan-grid'), 'No se han encontrado resultados')
  await search.fill('diego')
  await press(page.locator(`[data-row-id="${libraryId}"]`), 'Utilizar plantilla')
  await page.getByLabel('Gramos de Avena').fill('100')
  await press(page, 'Información de Avena')
  await shows(page.locator('#foodInfoModal'), 'Carbohidratos - 58 g (63%)')
  await page.keyboard.press('Escape')
  await press(page, 'Datos del cliente')
  await shows(page.locator('#clientInformationNutriModal'), 'No hay registro de pesos')
  await page.keyboard.press('Escape')
  expect(await flawsOf(page)).toEqual([])

  const otherTab = await page.context().newPage()
  await otherTab.goto(page.url())
  await press(otherTab.locator(`[data-row-id="${libraryId}"]`), 'Utilizar plantilla')
  await otherTab.getByLabel('Nombre del plan').fill('Descanso')
  await press(otherTab, 'Guardar')
  await shows(otherTab.locator('summary').first(), 'Descanso')
  await press(page, 'Guardar')

  await page.locator('summary', { hasText: 'De Diego' }).click()
  await shows(page.locator('details[open]'), 'Total de calorías - 370.00 kcal')
  expect(await page.evaluate(() => history.state as object), 'Back leads on').toMatchObject({ back: null })
  expect(await db.nutritionPlans.get(libraryId)).toMatchObject({ valuesPlan: { currentEnergy: '185.00' } })
  const given = (await db.clients.get(clientId))?.nutrition?.plan
  expect(given?.map(({ name }) => name), 'what another tab has saved stays').toEqual(['Descanso', 'De Diego'])
})

it('A trainer who saves a plan twice offline sees the first change, and is not asked about a conflict', async () => {
  const planId = await owner.call('addNutritionPlanPrivate', writtenPlan({ name: 'Base' }))
  const page = await open(owner, '/libreria/nutricion', { expected: lineFaults })
  const name = page.getByLabel('Nombre del plan')
  await press(page, 'Base')
  await name.waitFor()
  await page.context().setOffline(true)
  for (const [written, next] of [['Primera', 'Segunda'], ['Segunda']]) {
    await name.fill(written!)
    await press(page, 'Guardar')
    await name.waitFor({ state: 'hidden' })
    if (next) await press(page, written!)
  }
  await page.context().setOffline(false)
  await expect.poll(async () => (await db.nutritionPlans.get(planId))?.name).toBe('Segunda')
  expect(await page.getByText('otros cambios').count()).toBe(0)
})

it('A client\'s open plan follows her trainer\'s changes, and closes with a message when it is removed', async () => {
  const client = await newClient('Luz')
  await owner.call('addNutritionPlanToClient', writtenPlan(), client.id)
  const page = await open(client, '/nutricion', { own: 'diet' })
  await press(page, 'Volumen Avena')
  await page.getByText('Avena').first().waitFor()
  await owner.call('addNutritionPlanToClient', writtenPlan({}, [oats('50', { name: 'Arroz' })]), client.id)
  await page.getByText('Arroz').first().waitFor()
  expect(await page.getByText('Avena').count()).toBe(0)
  await owner.call('removeNutritionPlanToClient', client.id, 'plan1')
  await page.getByText('Ya no tienes este plan nutricional.').waitFor()
})

it('A plan of the shared catalogue is read-only for its author too, and its long meal starts on page one', async () => {
  const long = writtenPlan({ name: 'Compartido' }, Array.from({ length: 40 }, () => oats('10')))
  const planId = await owner.call('addNutritionPlanPrivate', long)
  await db.nutritionPlans.update(planId, (plan) => void (plan.public = true))
  const page = await open(owner, '/libreria/nutricion', { width: 1280 })
  const editor = page.locator('#newNutritionModal')

  await press(page, 'Compartido')
  await shows(editor, 'No puedes editar este plan')
  expect(await page.getByLabel('Nombre del plan').isEditable()).toBe(false)
  expect(await editor.locator('.form-actions button').allInnerTexts()).toEqual(['Cancelar'])
  await page.getByLabel('Gramos de Avena').first().fill('110')
  await shows(page.locator('#planEnergy'), '1850.00')
  await page.keyboard.press('Escape')
  await editor.waitFor({ state: 'hidden' })

  await page.evaluate(() => void (window.print = () => {}))
  await press(page, 'Acciones: Compartido')
  await page.getByRole('menuitem', { name: 'Imprimir' }).click()
  await shows(page.locator('#printnutritionplan'), 'Desayuno')
  // If the meal were moved as a whole to the page after the title, there would be a third page.
  const pdf = await page.pdf({ preferCSSPageSize: true })
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(2)
})
