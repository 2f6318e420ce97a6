import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { midnight } from '@/server/demo/days'
import { crash, keptDraft, onDevice, press } from '../gestures'
import { browserTeam } from '../support'

const { db, owner, newClient, insert, open } = await browserTeam()

test('An unsaved recipe survives a crash of the page, and every way of closing it asks first', async () => {
  const page = await open(owner, '/libreria/recetas', { width: 1280 })
  await page.getByRole('button', { name: /Añadir|Crear|Nueva/ }).first().click()
  const name = (on: Page) => on.locator('#formRecipe #name')
  await name(page).fill('Tortitas')
  await page.locator('#formRecipe #description').fill('- 80 g de avena')
  await keptDraft(page, '80 g de avena')
  await crash(page)

  const again = await page.context().newPage()
  await again.goto('/libreria/recetas')
  await again.getByRole('button', { name: /Añadir|Crear|Nueva/ }).first().click()
  await again.getByText('Aquí tienes lo que dejaste').waitFor()
  expect(await name(again).inputValue()).toBe('Tortitas')
  await again.locator('#viewRecipeModal').getByLabel('Cerrar').click()
  await press(again, 'Seguir editando')
  await again.keyboard.press('Escape')
  await press(again, 'Guardar')
  await expect.poll(async () => (await db.recipes.find({ name: 'Tortitas' })).length).toBe(1)
  await again.getByRole('button', { name: /Añadir|Crear|Nueva/ }).first().click()
  expect(await name(again).inputValue()).toBe('')
  await again.locator('#viewRecipeModal').getByLabel('Cerrar').click()
  await name(again).waitFor({ state: 'detached' })
})

test('The choice to save a workout in the library too survives a crash of the page', async () => {
  const client = await newClient('Eva')
  await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false,
    workout: { name: 'Pierna', description: '', exercises: [] },
  })
  const path = `/clientes/${client.id}/planificacion`
  const edit = async (page: Page) => {
    await page.locator('.calendar-entry', { hasText: 'Pierna' }).click()
    await page.locator('#editWorkoutCalEvent').click()
  }
  const page = await open(owner, path, { width: 1280 })
  await edit(page)
  await page.locator('#nameWorkout').fill('Pierna dura')
  await page.locator('#saveWorkoutWithVariations').check()
  await keptDraft(page, '"keepsAsNew":true')
  await crash(page)

  const again = await page.context().newPage()
  await again.goto(path)
  await edit(again)
  await again.locator('#editBtn').click()
  await expect.poll(() => db.workouts.count({ name: 'Pierna dura' })).toBe(1)
})

test('A trainer\'s device stores nothing about his clients', async () => {
  const page = await open(owner, '/chat', { width: 1280 })
  await page.waitForTimeout(2500)
  expect(await onDevice(page, 'feeds')).toEqual([])
})

test('Back asks before it loses a typed activity', async () => {
  const page = await open(await newClient('Ana'), '/dashboard-cliente')
  await page.getByLabel('Registrar actividad física').click()
  await page.getByLabel('Título').fill('Pilates')
  await page.goBack()
  await press(page, 'Seguir editando')
  expect(await page.getByLabel('Título').inputValue()).toBe('Pilates')
  await page.goBack()
  await press(page, 'Descartar')
  await page.waitForURL('**/dashboard-cliente')
})
