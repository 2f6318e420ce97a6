import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { completeCatalogue } from '@/server/training/catalogue'
import { longAgo } from '../../server/team'
import { seeSuccess } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { server, db, owner, newOwner, insert, open } = await browserTeam()
await completeCatalogue(server.services)

const buffer = readFileSync('server/demo/pictures/marta.jpg')
const photo = (name: string) => ({ name, mimeType: 'image/jpeg', buffer })
const stored = async (name: string) => (await db.exercises.findOne({ name, owner: owner.id }))!

it('A trainer searches the library, and writes, changes and deletes an exercise of his own', async () => {
  const page = await open(owner, '/libreria/ejercicios', { width: 1280 })
  const cards = page.locator('.exercisesCard')
  const dialog = page.locator('#viewExerciseModal')
  await page.getByRole('button', { name: 'Cargar Mas' }).click()
  await expect.poll(() => cards.count()).toBe(48)
  await page.locator('#search').fill('a')
  await expect.poll(() => cards.count()).toBe(24)

  // Exercises of the catalogue are read-only.
  await cards.first().click()
  expect(await dialog.locator('#name').isEditable()).toBe(false)
  expect(await dialog.getByRole('button', { name: /Guardar|Eliminar/ }).count()).toBe(0)
  await page.keyboard.press('Escape')
  await page.locator('#public').uncheck()
  await page.getByText('No hay ejercicios que mostrar').waitFor()

  await page.locator('#goToNew').click()
  await dialog.locator('#name').fill('Zancada')
  await dialog.locator('#url').fill('javascript:alert(1)')
  await dialog.locator('#saveBtnModal').click()
  await dialog.getByText('empiece por http').waitFor()
  expect(await flawsOf(page)).toEqual([])

  // The first two uploads hang. Meanwhile the second slot gets another file, and the form is saved before they end.
  const held: (() => Promise<void>)[] = []
  await page.route('**/files/uploads/*', (route) => held.push(() => route.continue()), { times: 2 })
  await dialog.getByLabel('Subir imagen').check()
  await dialog.locator('#filestylePhotoExercise3').setInputFiles(photo('lenta.jpg'))
  await dialog.locator('#filestylePhotoExercise2').setInputFiles(photo('descartada.jpg'))
  await expect.poll(() => held.length).toBe(2)
  await dialog.locator('#filestylePhotoExercise2').setInputFiles(photo('elegida.jpg'))
  // A field waits for its photo for two seconds at most.
  await expect.poll(() => dialog.getByRole('progressbar').count()).toBeLessThan(2)
  await dialog.locator('#inputTags').fill('Exterior')
  await dialog.locator('#saveBtnModal').click()
  await Promise.all(held.map((release) => release()))
  await seeSuccess(page, 'Ejercicio creado con éxito')
  const { _id, images, ...created } = await stored('Zancada')
  expect(created).toMatchObject({ url: false, tags: ['exterior'] })
  const files = await Promise.all((images || []).map((id) => db.Images.get(id)))
  expect(files.map((file) => file?.name)).toEqual(['elegida.jpg', 'lenta.jpg'])

  // Typed text stays when the record changes, and only overwrites the change after a confirmation.
  await cards.click()
  await dialog.locator('#name').fill('Zancada lateral')
  await db.exercises.update(_id, (exercise) => void (exercise.name = 'Cambiada'))
  await cards.getByText('Cambiada').waitFor()
  await dialog.getByRole('radio', { name: 'Link al video' }).check()
  await dialog.locator('#url').fill('youtu.be/aqz-KE_bpKQ')
  expect(await dialog.locator('#ytplayerSide').getAttribute('src')).toContain('/embed/aqz-KE_bpKQ?autoplay=0')
  await dialog.locator('#saveBtnModal').click()
  await page.getByRole('button', { name: 'Guardar los míos' }).click()
  await seeSuccess(page, 'Ejercicio actualizado con éxito')
  expect(await stored('Zancada lateral')).toMatchObject({ _id, images: false, url: 'https://youtu.be/aqz-KE_bpKQ' })

  await cards.click()
  await dialog.locator('#deleteBtnModal').click()
  await page.getByRole('button', { name: 'Si, eliminar' }).click()
  await seeSuccess(page, 'El video se ha eliminado correctamente')
  expect([await cards.count(), await dialog.isVisible()]).toEqual([0, false])
})

it('An exercise that is being edited stays open when a new one pushes it out of the list', async () => {
  const own = { owner: owner.id, ownerName: 'Laura Gil', team: owner.id, public: false, removed: false }
  const add = (place: number) => insert('exercises', {
    ...own, name: `Salto ${place}`, description: '', url: false, images: false, tags: [], createdAt: longAgo,
  })
  for (let place = 11; place < 35; place++) await add(place)
  const page = await open(owner, '/libreria/ejercicios', { width: 1280 })
  await page.locator('#search').fill('salto')
  await page.getByRole('button', { name: 'Salto 34' }).click()
  await page.locator('#description').fill('Cae suave')
  await add(10)
  await page.locator('.exercisesCard').getByText('Salto 10').waitFor()
  await page.locator('#saveBtnModal').click()
  await seeSuccess(page, 'Ejercicio actualizado con éxito')
  expect(await stored('Salto 34')).toMatchObject({ description: 'Cae suave' })
})

it('On a phone the filters are behind a button, offer every tag, and Tab leads to what follows them', async () => {
  const phases = Array.from({ length: 90 }, (_, index) => `Fase ${index + 10}`)
  await db.professionals.update(owner.id, (trainer) => void (trainer.exerciseTags = phases))
  const page = await open(owner, '/libreria/ejercicios', { width: 390 })
  const tags = page.getByRole('combobox', { name: 'Filtrar por etiquetas' })
  await page.locator('.exercisesCard').first().waitFor()
  expect(await tags.isVisible()).toBe(false)
  await page.getByRole('button', { name: 'Filtros' }).click()
  await tags.focus()
  const list = page.getByRole('listbox')
  await expect.poll(async () => {
    await list.evaluate((element) => element.scrollTo(0, element.scrollHeight))
    return page.getByRole('option', { name: 'Fase 99' }).count()
  }).toBe(1)
  // The best matches come first, wherever the list was scrolled to.
  await tags.fill('fase 1')
  await page.getByRole('option', { name: 'Fase 99' }).waitFor({ state: 'detached' })
  expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(0)
  await page.keyboard.press('Tab')
  await expect.poll(() => page.locator(':focus').getAttribute('type')).toBe('radio')
})

it('After a tag from far down the list, the next one that is typed or reached by arrows is in sight', async () => {
  const exerciseTags = Array.from({ length: 30 }, (_, index) => `Fase ${index + 10}`)
  const page = await open(await newOwner('Pilar', { exerciseTags }), '/libreria/ejercicios', { width: 390 })
  await page.getByRole('button', { name: 'Filtros' }).click()
  const tags = page.getByRole('combobox', { name: 'Filtrar por etiquetas' })
  const firstIsInSight = () => page.getByRole('option', { name: 'Fase 10' }).evaluate((option) => {
    const [row, box] = [option, option.parentElement!].map((each) => each.getBoundingClientRect())
    return row!.height > 0 && row!.top >= box!.top
  })

  for (const [chosen, next] of [
    ['Fase 39', () => page.keyboard.press('ArrowDown')],
    ['Fase 38', () => tags.fill('fase')],
  ] as const) {
    await tags.click()
    await page.getByRole('option', { name: chosen }).click()
    await page.getByRole('listbox').waitFor({ state: 'hidden' })
    await next()
    await expect.poll(firstIsInSight).toBe(true)
  }

  // Escape closes the list. Enter then takes nothing from it.
  await tags.fill('')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Enter')
  expect(await page.getByRole('button', { name: /^Quitar/ }).count()).toBe(2)
})
