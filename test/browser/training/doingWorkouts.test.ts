import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { formatTextMonth2 } from '@/imports/startup/client/helpers/template/date-time'
import { midnight } from '@/server/demo/days'
import { block, rest, simple, superset } from '@/server/demo/training/items'
import { keptDraft, onDevice, seeSuccess } from '../gestures'
import { browserTeam, lineFaults } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, newClient, insert, open } = await browserTeam()

const exerciseId = await insert('exercises', {
  name: 'Empuje de cadera', description: 'Aprieta arriba.', url: 'https://youtu.be/abcdefghijk', team: owner.id,
})
const thrust = { ...simple('Hip thrust', 2, '10', 60), exerciseId }
const core = superset(2, ['Plancha', '30 s', 0], ['Dead bug', '', 30])
const exercises = [block('Fuerza máxima del tren inferior, con descansos completos'), thrust, rest(120), thrust, core]

const plan = (clientId: string, day: number, name: string) =>
  insert('calEvents', {
    clientId, type: 'workout', title: name, date: midnight(day), completed: false, removed: false,
    workout: { name, description: '', exercises },
  })

const press = (page: Page, name: string, index = 0) =>
  page.getByRole('button', { name, exact: true }).nth(index).click()
const input = (page: Page, exercise: number, index: number) =>
  page.locator('.sets').nth(exercise).locator('input').nth(index)
/** Opens the sets of an exercise, even if it is still folded into one row. */
async function openSets(page: Page, exercise: number) {
  const button = page.getByText('Insertar pesos').nth(exercise)
  await button.waitFor({ state: 'attached' })
  if (!await button.isVisible()) await button.locator('xpath=ancestor::li').locator('.fold').click()
  await button.click()
}
/** Returns the ids of the events for which the device has stored results. */
const keptCopies = async (page: Page) =>
  (await onDevice(page, 'drafts')).flatMap(([key]) => / workout (\w+)$/.exec(key)?.[1] ?? [])

/** Reloads the page, and returns functions that cut its connection to the server, even an open one, and restore it. */
async function lineOf(page: Page) {
  let isCut = false
  let losesAnswers = false
  const ends: (() => Promise<unknown>)[] = []
  await page.routeWebSocket('**/socket', (socket) => {
    if (isCut) return socket.close()
    const server = socket.connectToServer()
    server.onMessage((message) => losesAnswers || socket.send(message))
    ends.push(() => Promise.all([socket.close(), server.close()]))
  })
  await page.reload()
  return {
    loseAnswers: () => (losesAnswers = true),
    async cut() {
      isCut = true
      await page.context().setOffline(true)
      await Promise.all(ends.splice(0).map((end) => end()))
    },
    async mend() {
      isCut = losesAnswers = false
      await page.context().setOffline(false)
    },
  }
}

test('Letters twice as large leave room to type a set, and push nothing out of the screen', async () => {
  const client = await newClient('Lía')
  await plan(client.id, 0, 'Fuerza')
  const page = await open(client, '/dashboard-cliente', { width: 360, moving: true, own: 'large letters' })
  await press(page, 'Fuerza')
  await press(page, 'Entrenar ya')
  await openSets(page, 0)
  expect((await input(page, 0, 0).boundingBox())!.width).toBeGreaterThan(48)
  expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBe(0)
})

test('No set is lost to a reload, to a connection cut while training, or to one cut during the save', async () => {
  const client = await newClient('Ana')
  const [eventId, laterId] = [await plan(client.id, 0, 'Pierna'), await plan(client.id, 7, 'Torso')]
  const page = await open(client, '/', { expected: lineFaults })
  const line = await lineOf(page)

  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  await openSets(page, 1)
  await page.keyboard.type('10')
  await input(page, 1, 2).fill('10-12')
  await input(page, 1, 1).pressSequentially('62,')
  await db.exercises.update(exerciseId, (exercise) => void (exercise.name = 'Empuje con barra'))
  await page.getByRole('heading', { name: 'Empuje con barra' }).first().waitFor()
  await page.keyboard.type('5')

  // The field was not left before the reload, and has the focus again afterwards.
  await page.reload()
  await expect.poll(() => input(page, 1, 0).evaluate((field) => field === document.activeElement)).toBe(true)
  expect(await input(page, 1, 1).inputValue()).toBe('62,5')
  expect(await input(page, 1, 2).inputValue()).toBe('10-12')
  await press(page, 'Terminar entrenamiento')
  await page.getByText('Escribe un solo número').waitFor()
  await input(page, 1, 2).fill('')
  await press(page, 'Volver')
  await page.getByText('Entrenamiento iniciado').waitFor()
  await expect.poll(async () => JSON.stringify(await onDevice(page, 'feeds'))).toContain('Empuje con barra')
  await line.cut()

  await press(page, 'Pierna')
  await page.getByText('Entrenamiento pendiente de completar').waitFor()
  await page.keyboard.press('Escape')
  await press(page, 'Entrenar ya')
  await page.getByText('Instrucciones').nth(1).waitFor()
  await openSets(page, 3)
  await input(page, 3, 2).fill('12')
  await press(page, 'Completado')
  await press(page, 'Completado: Empuje con barra')
  await press(page, 'Completado')
  await expect.poll(() => page.getByRole('button', { name: 'Completado', exact: true }).count()).toBe(1)
  await press(page, 'Ver histórico')
  await page.getByText('en cuanto vuelva la conexión').waitFor()
  await page.keyboard.press('Escape')
  // Longer than a subscription stays open after its screen.
  await page.waitForTimeout(3200)

  await press(page, 'Volver')
  await press(page, 'Torso')
  await press(page, 'Entrenar ya')
  await press(page, 'Volver')
  await press(page, 'Pierna')
  await press(page, 'Continuar')
  await press(page, 'Entrenar ya')
  await page.click('#save')
  await page.getByText('Te quedan 2 ejercicios sin marcar').waitFor()
  await page.getByRole('radio', { name: '8' }).check()
  await page.getByLabel('Comentarios y notas:').fill('Bien')
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await page.getByText('Se enviará en cuanto sea posible').waitFor()
  // The agenda highlights this workout alone, as just done.
  await page.locator('.lands', { hasText: '8 / 10' }).waitFor()
  expect(await page.locator('.lands').count()).toBe(1)

  await line.mend()
  await expect.poll(async () => (await db.calEvents.get(eventId))?.completed).toBe(true)
  const none = { reps: '', weight: '' }
  expect(await db.calEvents.get(eventId)).toMatchObject({
    completed: true,
    workout: {
      resultGeneral: { rpe: '8', comments: 'Bien', compliance: 33, time: { hours: '0', minutes: '0' } },
      exercises: [
        exercises[0],
        { status: 'pending', result: { sets: [none, none] } },
        exercises[2],
        { status: 'completed', result: { sets: [{ reps: '10', weight: '62.5' }, none] } },
        { supersetExercises: [{ result: { sets: [none, none] } }, { result: { sets: [none, { reps: '12' }] } }] },
      ],
    },
  })
  expect(await keptCopies(page)).toEqual([laterId])

  // This time the call reaches the server, but its answer is lost.
  await press(page, 'Torso')
  await press(page, 'Continuar')
  await press(page, 'Entrenar ya')
  await page.click('#save')
  line.loseAnswers()
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await expect.poll(async () => (await db.calEvents.get(laterId))?.completed, { timeout: 8000 }).toBe(true)
  const stored = await db.calEvents.get(laterId)
  await line.cut()
  await line.mend()
  await page.waitForURL('**/dashboard-cliente')
  expect(await keptCopies(page)).toEqual([])
  expect(await db.calEvents.get(laterId)).toEqual(stored)
  expect(await db.recentTasks.count({ clientId: client.id })).toBe(2)
})

test('The rating of a workout survives a reload for the camera, and going back to the exercises', async () => {
  const client = await newClient('Noa')
  await plan(client.id, 0, 'Fuerza')
  const page = await open(client, '/dashboard-cliente')
  const comments = page.getByLabel('Comentarios y notas:')
  const minutes = page.getByLabel('Minutos')

  await press(page, 'Fuerza')
  await press(page, 'Entrenar ya')
  await page.click('#save')
  await page.getByRole('radio', { name: '7' }).check()
  await comments.fill('Dura')
  await minutes.fill('55')
  await page.getByLabel('Añadir foto').setInputFiles('public/img/no_video.jpg')
  await page.getByAltText('foto de workout').waitFor()
  await keptDraft(page, 'photo of workout')
  await page.reload()
  await expect.poll(() => comments.inputValue()).toBe('Dura')
  expect(await minutes.inputValue()).toBe('55')
  // Once closed, the dialog does not open again by itself.
  await press(page, 'Atrás')
  await page.reload()
  await press(page, 'Entrenar ya')
  await page.click('#save')
  for (const [answer, effort, words] of [['Continuar', 1, 'Dura'], ['Comenzar de nuevo', 0, '']] as const) {
    await press(page, 'Atrás')
    await press(page, 'Volver')
    await press(page, 'Fuerza')
    await press(page, answer)
    await press(page, 'Entrenar ya')
    await page.click('#save')
    await expect.poll(() => comments.inputValue()).toBe(words)
    // After more training, the clock sets the duration again.
    expect(await minutes.inputValue()).toBe('0')
    expect(await page.locator('#myModal :checked').count()).toBe(effort)
    expect(await page.locator('#myModal img[src^="blob:"]').count()).toBe(effort)
  }
})

test('A photo that cannot be used does not hold back the workout', async () => {
  const client = await newClient('Lola')
  await plan(client.id, 0, 'Fuerza')
  const page = await open(client, '/dashboard-cliente')
  await press(page, 'Fuerza')
  await press(page, 'Entrenar ya')
  await page.click('#save')
  const photo = { name: 'IMG_2041.HEIC', mimeType: 'image/heic', buffer: Buffer.from('ftypheic') }
  await page.getByLabel('Añadir foto').setInputFiles(photo)
  const save = page.locator('#myModal').getByRole('button', { name: 'Guardar' })
  await save.click()
  await press(page, 'OK')
  await save.click()
  await seeSuccess(page, '¡Enhorabuena!')
  expect(await keptCopies(page)).toEqual([])
})

test('A client starts a workout again, corrects one that was finished elsewhere, and sees its history', async () => {
  const client = await newClient('Bea')
  const eventId = await plan(client.id, -1, 'Pierna')
  await plan(client.id, 0, 'Torso')
  const page = await open(client, '/dashboard-cliente-pasado')

  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  await openSets(page, 0)
  await input(page, 0, 0).fill('3')
  await press(page, 'Volver')
  await press(page, 'Pierna')
  // The second half of a double tap on the entry hits this button, and does nothing.
  await page.getByRole('button', { name: 'Comenzar de nuevo' }).dispatchEvent('click', { detail: 2 })
  expect(await keptCopies(page)).toEqual([eventId])
  await press(page, 'Comenzar de nuevo')
  await press(page, 'Entrenar ya')
  await openSets(page, 0)
  expect(await input(page, 0, 0).inputValue()).toBe('')
  await input(page, 0, 0).fill('4')
  await press(page, 'Completado')
  // The resting time gets the focus, so that screen readers read it.
  await expect.poll(() => page.locator('li.rest').evaluate((rest) => rest === document.activeElement)).toBe(true)
  await press(page, 'Volver')

  const done = { ...thrust, status: 'completed' as const, result: { sets: [{ reps: '11', weight: '70' }] } }
  const general = { comments: 'Dura', rpe: '9', time: { hours: '1', minutes: '5', seconds: '0' } }
  await client.call('setWorkoutResults', eventId, [done], general, [])
  await page.getByText('1h 5m').waitFor()
  await press(page, 'Pierna')
  await press(page, 'Descartar')
  await press(page, 'Editar resultados')
  await page.click('#beginNow')
  // Without changes, leaving asks nothing.
  await press(page, 'Volver')
  await press(page, 'Pierna')
  await press(page, 'Editar resultados')
  await page.click('#beginNow')
  await openSets(page, 0)
  expect(await input(page, 0, 0).inputValue()).toBe('11')
  await input(page, 0, 1).fill('72.5')
  // Corrections cannot be continued later, so leaving asks about them.
  await press(page, 'Volver')
  await press(page, 'Seguir editando')
  await input(page, 0, 2).fill('10-12')
  await openSets(page, 0)
  await press(page, 'Terminar entrenamiento')
  await page.getByText('Escribe un solo número').waitFor()
  await page.keyboard.press('Backspace')
  await press(page, 'Terminar entrenamiento')
  await page.getByRole('radio', { name: '8' }).check()
  await press(page, 'Atrás')
  await page.click('#beginNow')
  await press(page, 'Terminar entrenamiento')
  await page.getByLabel('Minutos').fill('cinco')
  const screenshot = await page.evaluate(() =>
    Object.assign(document.createElement('canvas'), { width: 1179, height: 12_000 }).toDataURL('image/jpeg'))
  const buffer = Buffer.from(screenshot.replace(/^.*,/, ''), 'base64')
  await page.getByLabel('Añadir foto').setInputFiles({ name: 'marcas.jpg', mimeType: 'image/jpeg', buffer })
  const save = page.locator('#myModal').getByRole('button', { name: 'Guardar' })
  await save.click()
  await page.getByText('Escribe un número').waitFor()
  expect(await flawsOf(page)).toEqual([])
  await page.getByLabel('Minutos').fill('5')
  await save.click()
  await seeSuccess(page, '¡Enhorabuena!')
  expect(await db.calEvents.get(eventId)).toMatchObject({ workout: { resultGeneral: { ...general, rpe: '8' } } })
  await page.getByRole('button', { name: 'Torso' }).waitFor()
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)

  await press(page, 'Torso')
  await press(page, 'Entrenar ya')
  await press(page, 'Ver histórico')
  await page.getByText('11 x 72,5kg').waitFor()
  await page.getByText('Sin resultado para esta serie').first().waitFor()
  expect(await flawsOf(page)).toEqual([])
  await press(page, 'Ver workout completo')
  const summary = page.locator('#workoutViewForClientsModal')
  await summary.getByAltText('foto de workout').waitFor()
  expect(await summary.getByText('Editar resultados').count()).toBe(0)
  expect(await flawsOf(page)).toEqual([])
  // The long screenshot is as wide as the phone, and has enough pixels to be read.
  await summary.getByRole('button', { name: 'foto de workout' }).click()
  const enlarged = page.locator('dialog img')
  await expect.poll(() => enlarged.evaluate((img: HTMLImageElement) => Math.min(img.naturalWidth, img.width)))
    .toBeGreaterThan(350)
})

test('Results that were logged on two devices are merged, even if one of them was opened from the agenda', async () => {
  const client = await newClient('Iria')
  const eventId = await plan(client.id, 0, 'Pierna')
  const phone = await open(client, '/dashboard-cliente')
  const comments = (page: Page) => page.getByLabel('Comentarios y notas:')
  const save = (page: Page) => page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await press(phone, 'Pierna')
  await press(phone, 'Entrenar ya')
  await openSets(phone, 0)
  for (const [index, typed] of ['8', '60', '7', '65'].entries()) await input(phone, 0, index).fill(typed)
  await phone.click('#save')
  await comments(phone).fill('Me costó')
  await press(phone, 'Atrás')
  await press(phone, 'Volver')

  const laptop = await open(client, '/dashboard-cliente', { width: 1280 })
  await press(laptop, 'Pierna')
  await press(laptop, 'Entrenar ya')
  await openSets(laptop, 1)
  await input(laptop, 1, 0).fill('9')
  await laptop.click('#save')
  await laptop.getByRole('radio', { name: '8' }).check()
  await laptop.getByLabel('Minutos').fill('55')
  await comments(laptop).fill('Gran día')
  await save(laptop)
  await seeSuccess(laptop, '¡Enhorabuena!')

  // Closing the question without an answer loses nothing.
  await phone.getByText('0h 55m').waitFor()
  await press(phone, 'Pierna')
  await phone.getByText('Resultados sin guardar').waitFor()
  await phone.keyboard.press('Escape')
  await phone.locator('#workoutViewForClientsModal').getByRole('button', { name: 'Cerrar' }).click()
  await press(phone, 'Pierna')
  await press(phone, 'Continuar')
  await press(phone, 'Editar resultados')
  await phone.click('#save')
  await expect.poll(() => comments(phone).inputValue()).toBe('Gran día\nMe costó')
  await save(phone)
  await seeSuccess(phone, '¡Enhorabuena!')
  expect(await db.calEvents.get(eventId)).toMatchObject({
    workout: {
      resultGeneral: { comments: 'Gran día\nMe costó', rpe: '8', time: { minutes: '55' } },
      exercises: [
        {},
        { result: { sets: [{ reps: '8', weight: '60' }, { reps: '7', weight: '65' }] } },
        {},
        { result: { sets: [{ reps: '9' }, {}] } },
        {},
      ],
    },
  })
  expect(await keptCopies(phone)).toEqual([])
})

test('Two tabs of a browser log one workout, and neither undoes what the other has written', async () => {
  const client = await newClient('Cloe')
  const eventId = await plan(client.id, 0, 'Pierna')
  const first = await open(client, '/dashboard-cliente')
  const second = await first.context().newPage()
  await second.goto('/dashboard-cliente')
  await second.getByRole('button', { name: 'Pierna' }).waitFor()

  await press(first, 'Pierna')
  await press(first, 'Entrenar ya')
  await openSets(first, 0)

  // The second tab can continue even if nothing is logged yet.
  await press(second, 'Pierna')
  await press(second, 'Continuar')
  await press(second, 'Entrenar ya')
  await input(first, 0, 0).fill('3')
  await openSets(second, 0)
  await input(second, 0, 1).fill('20')

  await expect.poll(() => input(first, 0, 1).inputValue()).toBe('20')
  await input(first, 0, 2).fill('4')
  await press(first, 'Terminar entrenamiento')
  await first.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await second.getByRole('button', { name: 'Editar resultados' }).waitFor()
  const result = { sets: [{ reps: '3', weight: '20' }, { reps: '4', weight: '' }] }
  expect(await db.calEvents.get(eventId)).toMatchObject({ workout: { exercises: [{}, { result }, {}, {}, {}] } })
})

test('A workout that the trainer changes, moves and deletes while it is being done can still be finished', async () => {
  const client = await newClient('Dora')
  const eventId = await plan(client.id, 0, 'Pierna')
  const page = await open(client, '/dashboard-cliente')
  await press(page, 'Pierna')
  await press(page, 'Entrenar ya')
  // She does the second of two equal exercises first.
  await openSets(page, 1)
  await press(page, 'Completado', 1)
  await db.calEvents.update(eventId, (event) => {
    if (event.type === 'workout') event.workout.exercises = [exercises[0]!, thrust, core, rest(120), thrust]
  })
  const done = page.locator('ol > li').last().getByRole('button', { name: /^Completado: / })
  await done.waitFor()
  await page.reload()
  await done.waitFor()
  await openSets(page, 0)
  await input(page, 0, 0).fill('3')

  await client.subscribe('getCalWorkout', eventId)
  await owner.call('updateEventToClient', { date: midnight(9) }, eventId)
  await page.getByText(formatTextMonth2(midnight(9))).waitFor()
  await press(page, 'Volver')
  await page.locator('.today').getByRole('button', { name: 'Pierna' }).click()
  await press(page, 'Continuar')
  await press(page, 'Entrenar ya')
  await openSets(page, 0)
  await owner.call('removeEventToClient', eventId)
  await expect.poll(() => client.cache.collection('calEvents').get(eventId)).toBeUndefined()
  await input(page, 0, 1).fill('20')
  await press(page, 'Volver')
  await press(page, 'Pierna')
  await press(page, 'Continuar')
  await press(page, 'Entrenar ya')
  await press(page, 'Terminar entrenamiento')
  await page.locator('#myModal').getByRole('button', { name: 'Guardar' }).click()
  await seeSuccess(page, '¡Enhorabuena!')
  const result = { sets: [{ reps: '3', weight: '20' }, {}] }
  expect(await db.calEvents.get(eventId))
    .toMatchObject({
      date: midnight(0),
      removed: false,
      completed: true,
      workout: { exercises: [{}, { result }, {}, {}, { status: 'completed' }] },
    })
})
