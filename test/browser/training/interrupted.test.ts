import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { WorkoutItem } from '@/collections/workouts'
import { midnight } from '@/server/demo/days'
import { simple } from '@/server/demo/training/items'
import { startLine } from '../../line'
import { crash, keptDraft, press, seeSuccess } from '../gestures'
import { browserTeam, lineFaults, openAs } from '../support'

const { server, db, owner, newClient, insert } = await browserTeam()

const squat = simple('Sentadilla', 2, '100 kg', 60)
const plank = simple('Plancha', 2, '30 s', 30)
const jump = simple('Hip thrust', 2, '10', 60)
const workout = (...exercises: WorkoutItem[]) => ({ name: 'Pierna', description: '', exercises })

const input = (page: Page, exercise: string, index: number) =>
  page.getByRole('group', { name: exercise }).locator('input').nth(index)

/** Opens the page of a client in the middle of her workout, with a connection that can be cut. */
async function training(name: string) {
  const client = await newClient(name, [owner])
  const eventId = await insert('calEvents', {
    clientId: client.id, type: 'workout', title: 'Pierna', date: midnight(0), completed: false, removed: false,
    workout: workout(squat, plank, jump),
  })
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(client, { address, path: '/dashboard-cliente', expected: lineFaults, kept: true })
  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  await page.getByText('Insertar pesos').first().click()
  await input(page, 'Sentadilla', 0).fill('8')
  await page.getByRole('button', { name: 'Hip thrust' }).click()
  await page.getByText('Insertar pesos').nth(2).click()
  await input(page, 'Hip thrust', 2).fill('12')
  return { client, eventId, line, page }
}

test('A trainer\'s correction shows at once during a workout, and logged sets stay with their exercise', async () => {
  const { client, eventId, page } = await training('Ana')
  const corrected = { ...squat, target: '60 kg, cuidado con la rodilla' }
  await owner.call('updateEventToClient', { workout: workout(plank, corrected) }, eventId)
  await page.getByText('60 kg, cuidado con la rodilla').waitFor()
  expect(await input(page, 'Sentadilla', 0).inputValue()).toBe('8')
  await press(page, 'Terminar entrenamiento')
  await page.getByLabel('Comentarios y notas:').waitFor()
  // Her other device saves its results first.
  const general = { comments: 'Dura', time: { hours: '9', minutes: '', seconds: '' } }
  await client.call('setWorkoutResults', eventId, [{ ...plank, status: 'missed' }], general, [])
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await seeSuccess(page, '¡Enhorabuena!')
  expect(await db.calEvents.get(eventId)).toMatchObject({
    completed: true,
    workout: {
      resultGeneral: { comments: 'Dura', time: { hours: '0' } },
      exercises: [
        { ...plank, status: 'missed' },
        { ...corrected, result: { sets: [{ reps: '8' }, {}] } },
        { ...jump, status: 'completed', result: { sets: [{}, { reps: '12' }] } },
      ],
    },
  })
})

test('An app that is opened again after a crash continues at the same set', async () => {
  const { page } = await training('Eva')
  await keptDraft(page, '"12"')
  await crash(page)
  const again = await page.context().newPage()
  // Her phone was asleep between the sets, which stops the clock of some browsers.
  await again.addInitScript(() => Object.defineProperty(performance, 'timeOrigin', { value: Date.now() - 600_000 }))
  await again.goto('/')
  const reached = input(again, 'Hip thrust', 2)
  await expect.poll(() => reached.evaluate((field) => field === document.activeElement)).toBe(true)
  const isInSight = (field: Element) => {
    const { top, bottom } = field.getBoundingClientRect()
    return top > 60 && bottom < innerHeight
  }
  await expect.poll(() => reached.evaluate(isInSight)).toBe(true)
  expect(await reached.inputValue()).toBe('12')
})

test('A workout saved offline is done for the client, and keeps results of other devices when it is sent', async () => {
  const { client, eventId, line, page } = await training('Sol')
  await press(page, 'Terminar entrenamiento')
  await page.getByLabel('Añadir foto').setInputFiles('server/demo/pictures/marta.jpg')
  line.cut()
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await page.waitForURL('**/dashboard-cliente', { timeout: 5000 })
  await page.getByText('2 cambios por enviar').waitFor()
  await crash(page)

  // Meanwhile she has continued the workout on another device.
  const elsewhere = [{ ...squat, result: { sets: [{ reps: '7', weight: '90' }, { reps: '6', weight: '' }] } }]
  const general = { comments: 'Dura', rpe: '9', time: { hours: '9', minutes: '', seconds: '' } }
  await client.call('setWorkoutResults', eventId, [...elsewhere, { ...plank, status: 'completed' }, jump], general, [])

  line.mend()
  await (await page.context().newPage()).goto('/dashboard-cliente')
  await expect.poll(() => db.Images.find({ 'meta.clientId': client.id })).toHaveLength(1)
  const [photo] = await db.Images.find({ 'meta.clientId': client.id })
  expect(await db.calEvents.get(eventId)).toMatchObject({
    completed: true,
    workout: {
      images: [photo!._id],
      exercises: [
        { result: { sets: [{ reps: '8', weight: '90' }, { reps: '6' }] } },
        { status: 'completed' },
        { result: { sets: [{}, { reps: '12' }] } },
      ],
      resultGeneral: { comments: 'Dura', rpe: '9', time: { hours: '0' } },
    },
  })
})
