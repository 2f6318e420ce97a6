import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import type { WorkoutItem } from '@/collections/workouts'
import { midnight } from '@/server/demo/days'
import { startLine } from '../../line'
import { longAgo } from '../../server/team'
import { button, seeSuccess, tapQuickly } from '../gestures'
import { browserTeam, openAs } from '../support'
import { flawsOf } from '../walk/flaws'

const { server, db, owner, collaborator, stranger, client, newClient, insert, open } = await browserTeam()

const authored = ({ id }: { id: string }, team = owner.id) =>
  ({ owner: id, ownerName: 'Laura Gil', team, public: false, removed: false, createdAt: longAgo, description: '' })
for (const name of ['Remo', 'Sentadilla', 'Zancada']) {
  await insert('exercises', { ...authored(owner), name, url: false, images: false, tags: [] })
}

const simple = (name: string): WorkoutItem => ({
  type: 'simple', exerciseId: 'gone', name_provisional: name, url_provisional: false, images_provisional: false,
  sets: 3, target: '', rest: '480', status: 'pending',
})
const stored = (name: string) => db.workouts.findOne({ name })
const names = (page: Page) => page.locator('.exercise-name').allTextContents()
const pick = (page: Page, name: string) => page.getByRole('button', { name: `Añadir ${name}` }).click()

async function choose(page: Page, workout: string, action: string): Promise<void> {
  await button(page, `Acciones: ${workout}`).click()
  await page.getByRole('menuitem', { name: action }).click()
}

it('A trainer writes a workout with the mouse, and finds it first in his library', async () => {
  await insert('workouts', { ...authored(owner), name: 'Antiguo', exercises: [] })
  const page = await open(owner, '/libreria/workouts', { width: 1280, height: 1100 })
  await button(page, 'Añadir workout').click()
  await page.locator('#addBlock').click()
  await page.keyboard.type('Sobra')
  for (const name of ['Remo', 'Sentadilla', 'Zancada']) await pick(page, name)
  await page.locator('#addRest').dblclick()

  // Exercises stay selected while a block is deleted and rows move.
  await page.getByLabel('Seleccionar Remo').check()
  await page.getByLabel('Seleccionar Zancada').check()
  await button(page, 'Eliminar bloque').click()
  await button(page, 'Mover Sentadilla').press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  expect(await names(page)).toEqual(['Remo', 'Zancada', 'Sentadilla'])

  await button(page, 'Mover Zancada').hover()
  await page.mouse.down()
  const first = (await button(page, 'Mover Remo').boundingBox())!
  await page.mouse.move(first.x + 10, first.y + 5, { steps: 12 })
  await expect.poll(() => page.locator('li:first-child.sortable-ghost').count()).toBe(1)
  await page.mouse.up()
  await expect.poll(() => names(page)).toEqual(['Zancada', 'Remo', 'Sentadilla'])

  await page.locator('#superset').press('Enter')
  // The button has nothing more to join, so the focus moves to an element beside it.
  await page.locator('.items-selection:focus').waitFor()
  await page.getByLabel('Rondas', { exact: true }).fill('0')
  await page.locator('.supersetTarget').last().fill('8-12')
  expect(await flawsOf(page)).toEqual([])

  // Neither a missing name nor Escape loses the workout.
  await page.locator('#saveBtn').click()
  await page.getByText('Rellena este campo').waitFor()
  await button(page, /^Ayuda/).first().focus()
  await page.getByRole('tooltip').first().hover()
  await page.keyboard.press('Escape')
  await page.getByRole('tooltip').first().waitFor({ state: 'hidden' })
  await page.keyboard.press('Escape')
  await button(page, 'Seguir editando').click()
  await page.locator('#nameWorkout').fill('Pierna')
  await page.locator('.sets').fill('12')
  await page.locator('#nameWorkout').press('Enter')
  await seeSuccess(page, 'Workout creado con éxito')

  expect((await stored('Pierna'))?.exercises).toMatchObject([
    {
      type: 'superset',
      rounds: 1,
      supersetExercises: [
        { supersetName_provisional: 'Zancada' },
        { supersetName_provisional: 'Remo', supersetTarget: '8-12' },
      ],
    },
    { type: 'rest', rest: '30' },
    { type: 'simple', name_provisional: 'Sentadilla', sets: '12' },
  ])
  expect(await page.locator('.grid-link').allTextContents()).toEqual(['Pierna', 'Antiguo'])
})

it('On a computer, where the picker stays open, two quick presses add an exercise twice', async () => {
  const page = await open(owner, '/libreria/workouts', { width: 1280 })
  await button(page, 'Añadir workout').click()
  await button(page, 'Añadir Remo').dblclick()
  await expect.poll(() => names(page)).toEqual(['Remo', 'Remo'])
})

it('A trainer writes a workout by the keyboard, and quick presses on an arrow move the same row', async () => {
  const page = await open(owner, '/libreria/workouts', { width: 1366, height: 650 })
  await button(page, 'Añadir workout').click()
  const card = (await page.locator('#exercisesGrid li').first().boundingBox())!
  expect((634 - card.y) / card.height, 'rows of exercises in sight').toBeGreaterThan(1.75)

  // Enter does not save a workout that has only a name.
  await page.locator('#nameWorkout').fill('Espalda')
  await page.locator('#nameWorkout').press('Enter')
  const search = page.getByPlaceholder('Busca ejercicios por nombre')
  await search.click()
  const written = ['Remo', 'Zancada', 'Sentadilla', 'Zancada']
  for (const [index, name] of written.entries()) {
    await page.keyboard.type(name.slice(0, 4))
    await page.keyboard.press('Enter')
    await expect.poll(() => names(page)).toEqual(written.slice(0, index + 1))
  }

  await page.locator('.sets').first().focus()
  const typing = [
    ['4-5', 'Enter'], ['8-12 repeticiones / 45kg, altura de rack 8', 'Tab'], ['', 'Enter'], ['Lento', 'Enter'],
    ['5', 'Enter'], ['10', 'Enter'], ['15', 'Enter'],
  ] as const
  for (const [typed, key] of typing) {
    await page.keyboard.type(typed)
    await page.keyboard.press(key)
  }
  expect(await page.locator('.target').nth(2).inputValue()).toBe('15')
  expect(await page.locator('.sets').evaluateAll((all) => all.map((input) => (input as HTMLInputElement).value)))
    .toEqual(['4', '5', '3', '3'])
  expect(await page.locator('.notes').first().inputValue()).toBe('Lento')
  await page.locator('.notes').first().press('Tab')
  await page.keyboard.press('Space')
  expect(await page.getByLabel('Seleccionar Zancada').first().isChecked()).toBe(true)
  const target = page.locator('.target').first()
  expect(await target.evaluate((input) => input.scrollWidth - input.clientWidth)).toBe(0)

  await tapQuickly(button(page, 'Subir Sentadilla'), 3)
  await expect.poll(() => names(page)).toEqual(['Sentadilla', 'Remo', 'Zancada', 'Zancada'])

  await search.fill('Remo con toalla')
  await page.getByText('No hay ejercicios que mostrar').waitFor()
  await page.locator('#goToNew').click()
  expect(await page.getByLabel('Nombre del ejercicio').inputValue()).toBe('Remo con toalla')
  await page.getByLabel('Nombre del ejercicio').fill('Dominada con toalla')
  await page.locator('#inputTags').click()
  await page.locator('#viewExerciseModal').getByRole('option').first().click()
  await page.locator('#saveBtnModal').click()
  await button(page, 'Añadir Dominada con toalla').waitFor()
})

it('On a slow connection all exercises that are entered by name are added, in their order', async () => {
  const line = await startLine(Number(new URL(server.address).port))
  const address = `http://localhost:${line.port}`
  const page = await openAs(owner, { address, path: '/libreria/workouts', width: 1280 })
  await button(page, 'Añadir workout').click()
  await button(page, 'Añadir Remo').waitFor()
  line.slow(250, Infinity)
  await page.getByPlaceholder('Busca ejercicios por nombre').click()
  for (const typed of ['Zanc', 'Sent', 'Jabalina', 'Remo', 'Zanc']) {
    await page.keyboard.type(typed, { delay: 20 })
    await page.keyboard.press('Enter')
    // A second Enter out of impatience adds nothing twice.
    if (typed === 'Sent') await page.keyboard.press('Enter')
  }
  await page.getByText('No se ha encontrado «Jabalina».').waitFor()
  await expect.poll(() => names(page)).toEqual(['Zancada', 'Sentadilla', 'Remo', 'Zancada'])
})

it("A collaborator copies his manager's workout on a phone, changes the copy and removes it", async () => {
  await insert('workouts', { ...authored(owner), name: 'EMOM', exercises: [simple('Jalón')] })
  const page = await open(collaborator, '/libreria/workouts')
  await button(page, 'Acciones: EMOM').click()
  expect(await page.getByRole('menuitem').allInnerTexts()).toEqual(['Ver', 'Duplicar', 'Imprimir'])
  await page.getByRole('menuitem', { name: 'Ver' }).click()
  // As written, not like the titles in capitals that the app itself has.
  await expect.poll(() => page.locator('#basicworkoutsmodal-title').innerText()).toBe('EMOM')
  await page.keyboard.press('Escape')
  await choose(page, 'EMOM', 'Duplicar')

  await page.locator('#addExerciseWorkoutBtn').click()
  // The search key of a phone's keyboard does not choose an exercise.
  await page.getByPlaceholder('Busca ejercicios por nombre').fill('Remo')
  await page.keyboard.press('Enter')
  await pick(page, 'Remo')
  // The second half of a double tap on the picker's card hits the editor, and does nothing.
  await page.locator('#addExerciseWorkoutBtn').dispatchEvent('click', { detail: 2 })
  expect(await page.locator('#libraryExerciseWorkouts').isVisible()).toBe(false)
  await button(page, 'Subir Remo').click()
  expect(await flawsOf(page)).toEqual([])
  await page.locator('#editBtn').click()
  await seeSuccess(page, 'Workout actualizado con éxito')
  expect(await stored('EMOM - copia')).toMatchObject(
    { owner: collaborator.id, exercises: [{ name_provisional: 'Remo' }, simple('Jalón')] },
  )
  expect((await stored('EMOM'))?.exercises).toHaveLength(1)

  await choose(page, 'EMOM - copia', 'Eliminar')
  await button(page, 'Si, eliminar').click()
  await seeSuccess(page, 'El workout se ha eliminado correctamente')
  expect(await page.getByText('EMOM - copia').count()).toBe(0)
})

it('On a phone a moved row stays visible, and one that is dragged over the buttons goes to the end', async () => {
  const id = await insert('workouts', { ...authored(owner), name: 'Largo', exercises: [...'ABCDEFG'].map(simple) })
  const page = await open(owner, '/libreria/workouts')
  await page.locator(`[data-row-id="${id}"] .grid-link`).click()
  const handle = button(page, 'Mover A')
  await handle.click()
  for (let place = 0; place < 6; place++) await page.keyboard.press('ArrowDown')
  const buttons = (await page.locator('#editBtn').boundingBox())!
  expect((await handle.boundingBox())!.y).toBeLessThan(buttons.y)

  await button(page, 'Mover B').hover()
  await page.mouse.down()
  await page.mouse.move(buttons.x, buttons.y, { steps: 12 })
  expect(await page.locator('.sortable-fallback select').inputValue()).toBe('480')
  // Trembles like a hand: the library looks for an edge every 30 ms at most, and may miss the last move.
  let tremor = 0
  await expect.poll(async () => {
    await page.mouse.move(buttons.x + (tremor ^= 1), buttons.y)
    return page.locator('li:not(.sortable-fallback) .exercise-name').last().textContent()
  }).toBe('B')
  await page.mouse.up()
  await expect.poll(() => names(page)).toEqual([...'CDEFGAB'])

  // After a finger has dropped the row where it was, the next press works at once.
  await button(page, 'Mover B').hover()
  const { x, y } = (await button(page, 'Mover B').boundingBox())!
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', { x: x + 9, y: y + 9 })
  for (const way of [25, 40, 55]) await touch('touchMove', { x: x + 9, y: y + way })
  await page.locator('.sortable-fallback').waitFor()
  await touch('touchEnd')
  await button(page, 'Subir B').click()
  await expect.poll(() => names(page)).toEqual([...'CDEFGBA'])
})

it("A trainer edits his own workout by its address, reads a colleague's, and sees no stranger's", async () => {
  const own = await insert('workouts', { ...authored(owner), name: 'Propio', exercises: [simple('Jalón')] })
  const page = await open(owner, `/libreria/workouts/${own}`, { width: 1280 })
  await page.locator('.target').fill('Al fallo')
  await db.workouts.update(own, (workout) => void (workout.removed = true))
  await button(page, 'Seguir editando').click()
  await page.getByText('Se ha eliminado este workout en otro dispositivo').waitFor()
  await button(page, 'Guardar').click()
  await page.waitForURL('/libreria/workouts')
  expect(await db.workouts.findOne({ name: 'Propio', removed: false }))
    .toMatchObject({ exercises: [{ ...simple('Jalón'), target: 'Al fallo' }] })

  const diegos = await insert('workouts', { ...authored(collaborator), name: 'De Diego', exercises: [] })
  await page.goto(`/libreria/workouts/${diegos}`)
  await page.getByText('No puedes editar este workout porque no eres el propietario').waitFor()
  expect(await page.getByRole('button', { name: /^(Guardar|Eliminar)$/ }).count()).toBe(0)

  const foreign = await insert('workouts', { ...authored(stranger, stranger.id), name: 'Ajeno', exercises: [] })
  await page.goto(`/libreria/workouts/${foreign}`)
  await page.waitForURL('/libreria/workouts')
})

it('The page of a workout asks before a link, "Cancelar" or Back loses what was written', async () => {
  const page = await open(owner, '/libreria/workouts/new', { width: 1280 })
  await page.locator('#nameWorkout').fill('A medias')
  await page.getByRole('link', { name: 'Clientes' }).first().click()
  await button(page, 'Seguir editando').click()
  expect(await page.locator('#nameWorkout').inputValue()).toBe('A medias')
  await page.getByRole('link', { name: 'Clientes' }).first().click()
  await button(page, 'Descartar').click()
  await page.waitForURL('/clientes')

  await page.goBack()
  await page.locator('#nameWorkout').fill('Otro')
  await button(page, 'Cancelar').click()
  await button(page, 'Descartar').click()
  await page.waitForURL('/libreria/workouts')

  await page.goBack()
  await page.locator('#nameWorkout').fill('El último')
  await page.evaluate(() => history.forward())
  await button(page, 'Seguir editando').click()
  await page.waitForURL('/libreria/workouts/new')
  expect(await page.locator('#nameWorkout').inputValue()).toBe('El último')
})

it('Back and Forward wait while a workout is saved slowly, and ask nothing that cannot be answered', async () => {
  const id = await insert('workouts', { ...authored(owner), name: 'Lento', exercises: [simple('Remo')] })
  const page = await open(owner, `/libreria/workouts/${id}`, { width: 1280 })
  let mend = () => {}
  const mended = new Promise<void>((resolve) => (mend = resolve))
  await page.routeWebSocket(/socket/, (socket) => {
    const server = socket.connectToServer()
    socket.onMessage(async (message) => {
      if (String(message).includes('"updateWorkout"')) await mended
      server.send(message)
    })
  })
  await page.reload()
  await page.getByRole('link', { name: 'Clientes' }).first().click()
  await page.getByRole('heading', { name: 'Tus clientes' }).waitFor()
  await page.goBack()
  await page.locator('#nameWorkout').fill('Sin prisa')
  await button(page, 'Guardar').click()
  await page.locator('.page-busy').waitFor()

  await page.evaluate(() => new Promise((moved) => {
    addEventListener('popstate', moved, { once: true })
    history.forward()
  }))
  await page.waitForFunction((path) => location.pathname === path, `/libreria/workouts/${id}`)
  expect(await page.getByText('¿Descartar los cambios?').count()).toBe(0)
  mend()
  await page.waitForURL('/libreria/workouts')
})

it('A trainer changes a weekly workout from one date on, and what the client has done stays', async () => {
  await insert('workouts', { ...authored(owner), name: 'Ocupado', exercises: [] })
  const page = await open(owner, `/clientes/${client.id}/planificacion`, { width: 1280, height: 1000 })
  await page.locator('#newEventClient').click()
  await page.locator('#date').fill(`${(await page.locator('#date').inputValue()).slice(0, 7)}-01`)
  await page.locator('.repeatRadio').getByText('Si').click()
  await page.locator('#forWeeksSelect').fill('4')
  await button(page, 'Workout').click()
  await page.locator('.newWorkout').click()
  await page.locator('#nameWorkout').fill('Fuerza')
  await pick(page, 'Remo')
  await page.locator('#saveBtn').click()
  await seeSuccess(page, 'Workouts programados con éxito')

  const planned = async () =>
    (await db.calEvents.find({ clientId: client.id })).sort((one, other) => one.date.localeCompare(other.date))
  const [, edited, , last] = await planned()
  const complete = (id = '', completed = true) => db.calEvents.update(id, (event) => void (event.completed = completed))
  await complete(last?._id)
  await page.locator('#calendar').getByText('Fuerza').nth(1).click()
  await page.locator('#editWorkoutCalEvent').click()
  await page.locator('#saveWorkoutWithVariations').check()
  await page.locator('#nameWorkout').fill('Ocupado')
  await page.locator('#editBtn').click()
  await page.getByText('Elige otro nombre').waitFor()

  // The library accepts the workout and the calendar refuses it. Nothing is lost, and a retry creates no second one.
  await page.locator('#nameWorkout').fill('Potencia')
  await page.locator('#editBtn').click()
  await page.getByText(/Se han encontrado 1 workouts con el nombre "Fuerza" posteriores al \w+ 8 /).waitFor()
  await complete(edited?._id)
  await button(page, 'Solo este workout').click()
  await page.getByText('El cliente ya ha completado esta tarea').waitFor()
  await complete(edited?._id, false)
  const byColleague = { name: 'Fuerza', description: 'Con calma', exercises: [] }
  await owner.call('updateEventToClient', { workout: byColleague }, edited!._id)
  await page.locator('#editWorkoutCalEvent').waitFor({ state: 'attached' })
  await page.locator('#editBtn').click()
  await button(page, 'Este workout y posteriores (2)').click()
  await page.getByText('Se han guardado otros cambios').waitFor()
  expect(await db.calEvents.get(edited!._id)).toMatchObject({ workout: byColleague })
  await button(page, 'Guardar los míos').click()
  await seeSuccess(page, 'Workouts acualizados con exito')

  expect((await planned()).map(({ title }) => title)).toEqual(['Fuerza', 'Potencia', 'Potencia', 'Fuerza'])
  expect(await db.workouts.find({ name: 'Potencia' })).toMatchObject([{ exercises: [{ name_provisional: 'Remo' }] }])
  expect(await stored('Fuerza')).toBeUndefined()
})

it('A workout saved after a colleague has deleted its task is planned anew, and not said to be gone', async () => {
  const { id: clientId } = await newClient('Marta')
  const plan = (day: number) => insert('calEvents', {
    clientId, type: 'workout', title: 'Fuerza', date: midnight(day), completed: false, removed: false,
    createdAt: longAgo, workout: { name: 'Fuerza', description: '', exercises: [simple('Remo')] },
  })
  const id = await plan(0)
  // The trainer is not asked about this later one, since the saved workout would not replace it.
  await plan(1)
  const page = await open(owner, `/clientes/${clientId}/planificacion`, { width: 1280, height: 1000 })
  await page.locator('#calendar').getByText('Fuerza').first().click()
  await page.locator('#editWorkoutCalEvent').click()
  await page.locator('#nameWorkout').fill('Velocidad')
  await owner.call('removeEventToClient', id)
  await button(page, 'Seguir editando').click()
  await page.locator('#editBtn').click()
  await seeSuccess(page, 'Workout acualizado con exito')
  await page.locator('#viewEventModal').waitFor({ state: 'hidden' })
  expect(await db.calEvents.find({ clientId, title: 'Velocidad' })).toHaveLength(1)
})
