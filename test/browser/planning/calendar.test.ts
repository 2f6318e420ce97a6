import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { simple } from '@/server/demo/training/items'
import { longAgo } from '../../server/team'
import { button, press, seeSuccess, tapQuickly } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, newClient, insert, open } = await browserTeam()

/** The dates are in the next month: a calendar that was created again would show the present one. */
const today = new Date()
const at = (day: number, hour = 0, minute = 0) =>
  new Date(today.getFullYear(), today.getMonth() + 1, day, hour, minute).toISOString()
const dayText = (day: number) => new Date(at(day)).toLocaleDateString('sv')

const plan = (clientId: string, day: number, title: string, fields: object = {}) =>
  insert('calEvents', {
    clientId, type: 'cardio', title, date: at(day), completed: false, removed: false, createdAt: longAgo, ...fields,
  })

async function openNextMonth(clientId: string, width: number, height?: number): Promise<Page> {
  const page = await open(owner, `/clientes/${clientId}/planificacion`, { width, height })
  await page.getByRole('button', { name: 'Mes siguiente' }).click()
  return page
}

const cell = (page: Page, day: number) => page.locator(`#calendar [data-date="${dayText(day)}"]`)
async function middleOf(locator: Locator): Promise<[x: number, y: number]> {
  const { x, y, width, height } = (await locator.boundingBox())!
  return [x + width / 2, y + height / 2]
}
const entries = (page: Page) => page.locator('.calendar-entry .name').allTextContents()

test('A client\'s result shows in the open dialog at once, and the calendar keeps its month and place', async () => {
  const marta = await newClient('Marta')
  const exercises = [simple('Sentadilla goblet', 3, '10 reps', 60), simple('Hip thrust', 2, '12 reps', 60)]
  const workout = { name: 'Pierna', description: '', exercises }
  const id = await plan(marta.id, 20, 'Pierna', { type: 'workout', workout })

  const page = await openNextMonth(marta.id, 1280, 520)
  await page.locator('.calendar-entry').waitFor()
  await page.evaluate(() => scrollTo({ top: 999, behavior: 'instant' }))
  await page.locator('.calendar-entry').click()
  const dialog = page.locator('#viewEventModal')
  await dialog.getByRole('button', { name: 'Editar Fecha' }).click()
  const place = async () =>
    ({ month: await page.locator('#calendar h2').textContent(), scroll: await page.evaluate(() => scrollY) })
  const before = await place()
  expect(before.scroll).toBeGreaterThan(0)

  const sets = [{ reps: '10', weight: '20' }, { reps: '', weight: '' }, { reps: '8', weight: '22.5' }]
  await marta.call(
    'setWorkoutResults', id, [{ ...exercises[0]!, status: 'completed', result: { sets } }, exercises[1]!],
    { comments: 'Me ha costado', rpe: '9', time: { hours: '', minutes: '45', seconds: '7' } }, [],
  )
  await dialog.getByText('Me ha costado').waitFor()
  expect(await dialog.locator('.figures > div').allTextContents())
    .toEqual(['RPE: 9 / 10', 'CUMPLIMIENTO: 50%', 'DURACIÓN: 00:45:07'])
  expect(await dialog.locator('.done :is(li, .badge)').allTextContents())
    .toEqual(['Completado', '10 x 20kg', '8 x 22.5kg', 'No completado'])
  expect(await dialog.locator('.modal-body :is(button, input)').count()).toBe(0)
  const { y, height } = (await dialog.locator('.modal-content').boundingBox())!
  expect(y + height, 'it scrolls within the window').toBeLessThan(520)
  await page.locator('.calendar-entry:has(.gr-color-compliance):has(.fa-comment-dots)').waitFor()
  expect(await place()).toEqual(before)
  expect(await flawsOf(page)).toEqual([])

  // A photo is shown without a comment too.
  await db.calEvents.update(id, (event) => {
    if (event.type !== 'workout') return
    Object.assign(event.workout, { images: ['korvana-plancha-start'], resultGeneral: { comments: '' } })
  })
  await dialog.getByAltText('foto de workout').waitFor()
})

test('On a slow connection the first press opens its dialog, and a second press opens no other one', async () => {
  const { id } = await newClient('Lenta')
  await plan(id, 8, 'Correr')
  const page = await open(owner, '/clientes', { width: 1280 })
  const held: (() => Promise<void>)[] = []
  await page.route(/planningDialogs/, (route) => held.push(() => route.continue()))
  await page.goto(`/clientes/${id}/planificacion`)
  await page.getByRole('button', { name: 'Mes siguiente' }).click()
  await cell(page, 9).click({ position: { x: 10, y: 10 } })
  await page.locator('.page-busy').waitFor()
  await page.mouse.click(...await middleOf(page.locator('.calendar-entry')))
  await Promise.all(held.map((release) => release()))
  await page.locator('#newEventModal.show').waitFor()
  expect(await page.locator('.modal.show').count()).toBe(1)
})

test('A missed task does not look like one that is still to come', async () => {
  const { id } = await newClient('Iris')
  await plan(id, 15, 'Correr', { date: new Date(today.getFullYear(), today.getMonth() - 1, 15).toISOString() })
  await plan(id, 15, 'Nadar')

  const page = await open(owner, `/clientes/${id}/planificacion`, { width: 1280 })
  await press(page, 'Mes anterior')
  await page.getByText('Correr, no realizado').waitFor()
  await press(page, 'Mes siguiente')
  await press(page, 'Mes siguiente')
  await page.locator('.calendar-entry', { hasText: 'Nadar' }).waitFor()
  expect(await page.getByText('no realizado').count()).toBe(0)
})

test('Selected days are deleted only after both questions, and the days beside them stay', async () => {
  const [{ id }, other] = [await newClient('Rosa'), await newClient('Otra')]
  for (const day of [9, 10, 12, 13]) await plan(id, day, `Día ${day}`)
  await plan(id, 11, 'Hecho', { completed: true })
  await plan(other.id, 11, 'Ajeno')

  const page = await openNextMonth(id, 1280)
  async function dragAndAsk(): Promise<void> {
    await page.getByRole('alertdialog').waitFor({ state: 'hidden' })
    expect(await page.locator('#calendarDelete').isDisabled()).toBe(true)
    await cell(page, 10).hover({ position: { x: 10, y: 10 } })
    await page.mouse.down()
    const { x, y } = (await cell(page, 12).boundingBox())!
    await page.mouse.move(x + 10, y + 10, { steps: 5 })
    await page.mouse.up()
    await ask()
  }
  async function ask(): Promise<void> {
    await press(page, 'Borrar dias')
    await page.getByText(/desde 10-\d\d-\d{4} hasta 12-\d\d-\d{4}/).waitFor()
    await press(page, 'Si, borrar eventos')
    await page.getByText('¿Quieres borrar los eventos completados?').waitFor()
  }

  await dragAndAsk()
  await page.keyboard.press('Escape')
  await ask()
  expect(await entries(page)).toHaveLength(5)
  await press(page, 'No, mantener completados')
  await seeSuccess(page, '¡Eliminados!')
  await expect.poll(() => entries(page)).toEqual(['Día 9', 'Hecho', 'Día 13'])

  await dragAndAsk()
  await press(page, 'Si, borrar completados')
  await expect.poll(() => entries(page)).toEqual(['Día 9', 'Día 13'])
  expect(await db.calEvents.count({ clientId: other.id, removed: false })).toBe(1)
})

test('In a day’s list a trainer moves a session, which keeps its hour, deletes a task, and adds one', async () => {
  const [{ id }, other] = [await newClient('Eva'), await newClient('Sol')]
  // Planned by a colleague in a time zone where midnight is an hour earlier.
  await plan(id, 15, 'Correr', { date: at(14, 23) })
  const sessionId = await owner.call(
    'createMeeting', 'public', at(15), 'Pilates', '', at(15, 18, 30), 90, 'Europe/Madrid', [id, other.id], '',
    'face2face', undefined, false, 0,
  )

  const page = await openNextMonth(id, 390)
  await expect.poll(() => entries(page)).toEqual(['Pilates', 'Correr'])
  await cell(page, 15).tap({ position: { x: 20, y: 10 } })
  const list = page.locator('#clientDayEvents')
  await expect.poll(() => list.locator('li').allInnerTexts()).toEqual(['Pilates PRESENCIAL', 'Correr'])
  expect(await flawsOf(page)).toEqual([])

  await list.getByText('Pilates').tap()
  await press(page, 'Editar Fecha')
  await page.locator('#datetimepickercalEvent').fill(dayText(17))
  expect(await flawsOf(page)).toEqual([])
  await press(page, 'Guardar')
  await page.getByText('Esta sesión tiene 2 participantes').waitFor()
  await press(page, 'No, cancelar')
  expect(await db.liveSessions.get(sessionId)).toMatchObject({ day: at(15) })
  await press(page, 'Guardar')
  await press(page, 'Sí, cambiar la fecha')
  await seeSuccess(page, 'Sesión en directo editada con éxito')
  expect(await db.liveSessions.get(sessionId)).toMatchObject({ day: at(17), date: at(17, 18, 30), duration: 90 })

  await list.getByText('Correr').tap()
  expect(await page.locator('#calEventDate').textContent()).toMatch(/^15\//)
  await press(page, 'Eliminar')
  await press(page, 'Si, eliminar')
  await list.getByText('Programa un evento o una sesión para tus clientes.').waitFor()
  await expect.poll(() => entries(page)).toEqual(['Pilates'])

  await press(page, 'Añadir nueva tarea')
  expect(await page.locator('#newEventModal #date').inputValue()).toBe(dayText(15))

  await page.goto(`/clientes/${id}/planificacion`)
  await press(page, 'Mes siguiente')
  await expect.poll(() => entries(page)).toEqual(['Pilates'])
  await cell(page, 17).tap({ position: { x: 20, y: 10 } })
  await list.getByText('Pilates').tap()
  await press(page, 'Ir a edición')
  await expect.poll(() => page.locator('#sessionTittleInput').inputValue()).toBe('Pilates')
})

test('A session that a client has booked far in the east is on its day here, and is moved from there', async () => {
  const client = await newClient('Sara')
  const sessionId = await owner.call(
    'createMeeting', 'public', at(15), 'Yoga', '', at(15, 21), 60, 'Europe/Madrid', [], '', 'online', 'live', true, 9,
  )
  // In Sydney, it begins on the 16th.
  await client.call('addNewParticipantLiveSession', sessionId, client.id, at(15, 14))
  const page = await openNextMonth(client.id, 1280)
  await cell(page, 15).getByText('Yoga').click()
  await press(page, 'Editar Fecha')
  expect(await page.locator('#datetimepickercalEvent').inputValue()).toBe(dayText(15))
})

test('The late click of a tap does not close the list that the tap has opened', async () => {
  const { id } = await newClient('Pía')
  await plan(id, 15, 'Correr')
  const page = await openNextMonth(id, 390)
  await page.locator('.calendar-entry').waitFor()
  // Prevents the browser's own click, which mostly comes before the list. A late one is sent below.
  await page.evaluate(() => addEventListener('touchend', (end) => end.preventDefault()))
  await cell(page, 15).tap({ position: { x: 20, y: 10 } })
  const list = page.locator('#clientDayEvents.show')
  await list.waitFor()
  await page.evaluate(([x, y]) => {
    const press = { clientX: x, clientY: y, detail: 1, bubbles: true, cancelable: true }
    const under = document.elementFromPoint(x, y)!
    for (const type of ['mousedown', 'click']) under.dispatchEvent(new MouseEvent(type, press))
  }, await middleOf(cell(page, 15)))
  expect(await list.count()).toBe(1)
})

test.each([['a finger', 390, tapQuickly], ['a mouse', 1280, (arrow: Locator) => arrow.dblclick()]])(
  'Two quick presses of %s turn two months', async (_, width, pressTwice) => {
    const { id } = await newClient('Ada')
    const page = await open(owner, `/clientes/${id}/planificacion`, { width })
    await pressTwice(button(page, 'Mes siguiente'))
    await press(page, 'Mes anterior')
    await cell(page, 15).waitFor()
  },
)
