import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { rest } from '@/server/demo/training/items'
import { longAgo } from '../../server/team'
import { button } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, collaborator, insert, open } = await browserTeam()

await insert('workouts', {
  name: 'Pierna', description: '', exercises: [rest(60)], owner: owner.id, ownerName: 'Laura Gil',
  team: owner.id, public: false, removed: false, createdAt: longAgo, updatedAt: longAgo,
})

const tasksOn = (page: Page, day: number) => page.locator(`[data-day="${day}"] .program-task`).allTextContents()

async function choose(page: Page, program: string, action: string): Promise<void> {
  await button(page, `Acciones: ${program}`).click()
  await page.getByRole('menuitem', { name: action }).click()
}

async function addTo(page: Page, day: number, section?: string): Promise<void> {
  await button(page, `Añadir nuevo al día ${day}`).click()
  if (section) await button(page, section).click()
}

it('A trainer writes a program with every kind of task, copies it and deletes the copy', async () => {
  const page = await open(owner, '/libreria/programas', { width: 1280 })
  await button(page, 'Añadir programa').click()
  await button(page, 'Añadir semana').click()

  await addTo(page, 9, 'Workout')
  await page.getByRole('radio', { name: 'Pierna' }).check()
  await page.locator('#addWorkoutBtn').click()
  await addTo(page, 10)
  await page.locator('#variationsWorkoutBtn').click()
  await page.locator('#nameWorkout').fill('Pierna suave')
  await page.locator('#editBtn').click()
  await addTo(page, 11)
  await button(page, '+ Crear nuevo workout').click()
  await page.locator('#nameWorkout').fill('Libre')
  await page.locator('#saveBtn').click()
  await addTo(page, 12, 'Cardio')
  await page.locator('#cardioSelect').selectOption({ label: 'Otro' })
  await page.locator('#otherCardioTextInput').fill('Patinar')
  await page.locator('#cardioTextInput').fill('5 km')
  await page.locator('#addCardioBtn').click()
  await addTo(page, 14, 'Sesión presencial / online')
  await page.locator('#sessionTittleInput').fill('Revisión')
  await page.locator('#sessionTimeInput').fill('18:00')
  await page.locator('#sessionDuration').fill('01:30')
  await page.locator('#newTaskModalProgam').getByText('Online', { exact: true }).click()
  await page.getByLabel('Hacer directo').check()
  await page.locator('#sessionURLInput').fill('https://example.com/sala')
  expect(await flawsOf(page)).toEqual([])
  await page.locator('#formSession').click()

  // A workout that is in no library is changed in its place. One that is saved as new is added beside the old one.
  await button(page, 'Editar Libre').click()
  await page.locator('#nameWorkout').fill('A tu aire')
  await page.locator('#editBtn').click()
  await button(page, 'Editar Pierna').click()
  await page.locator('#saveWorkoutWithVariations').check()
  await page.locator('#nameWorkout').fill('Pierna dura')
  await page.locator('#editBtn').click()
  await button(page, 'Editar Pierna dura').waitFor()
  expect(await tasksOn(page, 9)).toEqual(['Pierna', 'Pierna dura'])

  // What is deleted from the copy of a week stays in the week itself.
  await button(page, 'Duplicar semana 1').click()
  await page.getByText('Semana duplicada como "semana 3"').waitFor()
  await page.locator('[data-day="15"]').getByLabel('Eliminar Foto de progreso').click()
  expect(await tasksOn(page, 1)).toEqual(['Métricas personales', 'Foto de progreso'])
  await button(page, 'Eliminar semana 1').click()
  await button(page, 'Eliminar').click()
  await expect.poll(() => tasksOn(page, 5)).toEqual(['Patinar - 5 km'])

  // Neither a missing description nor Back loses the program.
  await page.locator('#programName').fill('Otoño')
  await button(page, 'Guardar').click()
  await page.getByText('Completa el nombre y la descripción para continuar').waitFor()
  await page.evaluate(() => history.back())
  await button(page, 'Seguir editando').click()
  await page.locator('#programDesc').fill('Dos semanas')
  await button(page, 'Guardar').click()
  await page.waitForURL('**/libreria/programas')

  const stored = (await db.programs.findOne({ name: 'Otoño' }))!
  expect(stored.weeksCounter).toBe(2)
  expect(stored.program.weeks.flatMap(({ weekDays }) => weekDays).filter(({ dayTasks }) => dayTasks.length))
    .toMatchObject([
      { dayNumber: 2, dayTasks: [{ workout: { exercises: [{ type: 'rest' }] } }, { title: 'Pierna dura' }] },
      { dayNumber: 3, dayTasks: [{ title: 'Pierna suave', workout: { exercises: [{ type: 'rest' }] } }] },
      { dayNumber: 4, dayTasks: [{ title: 'A tu aire' }] },
      { dayNumber: 5, dayTasks: [{ activity: 'General', title: 'Patinar' }] },
      { dayNumber: 7, dayTasks: [{ session: { date: '18:00', duration: 90, joinURL: 'https://example.com/sala' } }] },
      { dayNumber: 8, dayTasks: [{ type: 'bodyStats' }] },
    ])
  expect((await db.workouts.find({ team: owner.id })).map(({ name }) => name).sort()).toEqual(['Pierna', 'Pierna dura'])

  await choose(page, 'Otoño', 'Duplicar')
  await expect.poll(() => page.locator('#programName').inputValue()).toBe('Otoño - copia')
  await button(page, 'Eliminar Revisión').click()
  await button(page, 'Cancelar').click()
  await button(page, 'Descartar').click()
  await choose(page, 'Otoño - copia', 'Editar')
  await expect.poll(() => tasksOn(page, 7)).toEqual(['Revisión'])

  // After a reload, a draft for a workout of the copy does not appear in the original.
  await button(page, 'Editar A tu aire').click()
  await page.locator('#nameWorkout').fill('De la copia')
  await page.goto(new URL('/libreria/programas', page.url()).href)
  await choose(page, 'Otoño', 'Editar')
  await button(page, 'Editar A tu aire').click()
  expect(await page.locator('#nameWorkout').inputValue()).toBe('A tu aire')
  await page.goBack()
  await page.locator('#viewWorkoutModal').waitFor({ state: 'hidden' })
  await button(page, 'Cancelar').click()
  await choose(page, 'Otoño - copia', 'Eliminar')
  await button(page, 'Si, eliminar').click()
  await page.getByText('de un total de 1 programas').waitFor()

  const mate = await open(collaborator, '/libreria/programas/ninguno')
  await choose(mate, 'Otoño', 'Ver')
  expect(await mate.locator('#programName').isEditable()).toBe(false)
  expect(await mate.getByRole('button', { name: /Guardar|Añadir|Eliminar/ }).count()).toBe(0)
})
