import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { simple } from '@/server/demo/training/items'
import { longAgo } from '../../server/team'
import { newsOf, seeSuccess } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, absentClient, insert, open } = await browserTeam()

const own = {
  owner: owner.id, ownerName: 'Laura Gil', team: owner.id, description: '', public: false, removed: false,
  createdAt: longAgo, updatedAt: longAgo,
}
const exercises = [simple('Sentadilla', 4, '10', 60)]
for (const name of ['Pierna y glúteo', 'Torso']) await insert('workouts', { ...own, name, exercises })
for (const name of ['Yoga', 'Core']) {
  await insert('videoSessions', { ...own, name, url: `https://videos.example/${name}`, tags: [], visibility: -1 })
}

const inMadrid = (date: string) => new Date(date).toLocaleString('sv', { timeZone: 'Europe/Madrid' }).slice(5, 16)
const plannedFor = async (clientId: string) =>
  (await db.calEvents.find({ clientId })).map(({ date, title }) => `${inMadrid(date)} ${title}`).sort()

async function begin(page: Page, day: string, section: string): Promise<void> {
  await page.locator('#newEventClient:visible').click()
  await page.locator('#date').fill(day)
  await page.getByRole('button', { name: section, exact: true }).click()
}

async function repeat(page: Page, weeks: string, ...weekdays: string[]): Promise<void> {
  await page.locator('label:has(#repeatRadioYes)').click()
  for (const weekday of weekdays) await page.getByRole('checkbox', { name: weekday }).click()
  await page.locator('#forWeeksSelect').fill(weeks)
}

it('On a phone a trainer plans a repeated workout, a varied one, cardio and measurements', async () => {
  const clientId = await absentClient('Ana', [owner])
  const page = await open(owner, `/clientes/${clientId}/planificacion`, { own: 'planning' })

  await begin(page, '2027-03-24', 'Workout')
  await page.getByRole('radio', { name: 'Torso' }).check()
  await page.locator('#searchWorkout').fill('GLUTEO')
  expect(await page.locator('#addWorkoutBtn').isDisabled(), 'what was chosen is out of sight').toBe(true)
  await page.getByRole('radio', { name: 'Pierna y glúteo' }).check()
  await repeat(page, '53', 'Lunes')
  await page.locator('#variationsWorkoutBtn').click()
  await page.getByText('como máximo 52 semanas').waitFor()
  expect(await flawsOf(page)).toEqual([])
  await page.locator('#forWeeksSelect').fill('2')
  await page.getByText('4 días, hasta el 05/04/2027').waitFor()
  await page.locator('#addWorkoutBtn').dblclick()
  await seeSuccess(page, 'Workouts programados con éxito')
  const repeated = ['03-24', '03-29', '03-31', '04-05'].map((day) => `${day} 00:00 Pierna y glúteo`)
  expect(await plannedFor(clientId)).toEqual(repeated)
  expect(await db.calEvents.findOne({ clientId })).toMatchObject({ workout: { exercises } })

  await begin(page, '2027-05-01', 'Cardio')
  await page.locator('#cardioSelect').selectOption('Otro')
  await page.locator('#otherCardioTextInput').fill('Marcha')
  await page.locator('#cardioTextInput').fill('8 km')
  await page.locator('#addCardioBtn').click()
  await seeSuccess(page, 'Cardio programado con éxito')
  expect(await db.calEvents.find({ clientId, type: 'cardio' }))
    .toMatchObject([{ activity: 'Otro', cardioText: '8 km' }])

  await begin(page, '2027-05-02', 'Registrar evolución')
  await repeat(page, '4')
  await page.locator('#date').fill('2027-05-03')
  await page.getByText('4 días, hasta el 24/05/2027').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Descartar' }).click()
  await begin(page, '2027-05-02', 'Registrar evolución')
  await page.locator('#addBodyStatsBtn').click()
  await newsOf(page, 'Tarea programada con éxito').waitFor()

  // The message does not keep the trainer from opening the next task.
  await page.locator('#newEventClient:visible').click({ force: true })
  await page.locator('#newEventModal.show').waitFor({ timeout: 1000 })
  await page.locator('#date').fill('2027-05-03')
  await page.getByRole('button', { name: 'Workout', exact: true }).click()
  await page.getByRole('radio', { name: 'Pierna y glúteo' }).check()
  await page.locator('#variationsWorkoutBtn').click()
  await page.getByLabel('Nombre del workout').fill('Pierna suave')
  await page.locator('#viewWorkoutModal').locator('#saveBtn, #editBtn').click()
  await seeSuccess(page, 'Workout programado con éxito')
  await page.locator('#newEventModal').waitFor({ state: 'hidden' })

  expect((await plannedFor(clientId)).slice(4)).toEqual([
    '05-01 00:00 Marcha', '05-02 00:00 Fotos de progreso', '05-02 00:00 Métricas personales',
    '05-03 00:00 Pierna suave',
  ])
})

it('On a computer a trainer plans repeated sessions and a program, and a refusal loses nothing', async () => {
  const clientId = await absentClient('Luis', [owner])
  const weekDays = [1, 2, 3, 4, 5, 6, 7].map((dayNumber) =>
    ({ dayNumber, dayTasks: dayNumber === 3 ? [{ id: 'a', type: 'bodyPhoto', title: 'Foto' }] : [] }))
  const program = { weeks: [{ weekNumber: 1, weekDays }] }
  const programId = await insert('programs', { ...own, name: 'Inicio', weeksCounter: 1, program })
  const page = await open(owner, `/clientes/${clientId}/planificacion`, { width: 1280 })

  await begin(page, '2027-03-22', 'Sesión presencial / online')
  const save = page.locator('#formLiveSessionIndividual').getByRole('button', { name: 'Guardar' })
  await page.locator('#sessionTittleInput').fill('Pilates')
  await page.locator('#sessionTimeInput').fill('18:30')
  await page.locator('#sessionDuration').fill('01:30')
  await page.locator('#sessionType').selectOption('Online')
  await save.click()
  await page.getByText('Selecciona una opción').waitFor()
  await page.getByLabel('Hacer directo').check()
  await page.locator('#sessionURLInput').fill('javascript:alert(1)')
  await save.click()
  await page.getByText('que empiece por http').waitFor()
  await page.getByLabel('Poner sesión ya subida').check()
  await repeat(page, '2')
  expect(await flawsOf(page)).toEqual([])
  await save.click()
  await seeSuccess(page, 'Sesión programada con éxito')
  const sessions = await db.liveSessions.find({ title: 'Pilates' })
  expect(sessions.map(({ date }) => inMadrid(date)).sort()).toEqual(['03-22 18:30', '03-29 18:30'])
  expect(sessions[0]).toMatchObject({
    duration: 90, source: 'session', joinURL: 'https://videos.example/Core', participants: [clientId], public: false,
  })

  await db.clients.update(clientId, ({ personalData }) => void (personalData.isEmailUnconfirmed = true))
  await begin(page, '2027-04-01', 'Asignar programa')
  await page.getByRole('radio', { name: 'Inicio (1 semanas)' }).check()
  await page.locator('#addProgramBtn').click()
  await page.getByText('Vas a asignar el programa "Inicio" (1 semanas), comenzando el 01/04/2027').waitFor()
  await page.getByRole('button', { name: 'No, atras' }).click()
  await page.locator('#addProgramBtn').click()
  await page.getByRole('button', { name: 'Si, planificar' }).click()
  await page.getByText('Sin correo para Luis Gil').waitFor()
  await seeSuccess(page, 'Programa asignado con éxito')
  expect(await plannedFor(clientId)).toEqual(['03-22 00:00 Pilates', '03-29 00:00 Pilates', '04-03 00:00 Foto'])

  await begin(page, '2027-04-10', 'Cardio')
  await page.locator('#cardioTextInput').fill('5 km')
  await repeat(page, '3')
  await page.getByRole('button', { name: 'Asignar programa' }).click()
  await page.getByRole('radio', { name: 'Inicio (1 semanas)' }).check()
  await page.locator('#addProgramBtn').click()
  await page.getByText('Vas a asignar el programa').waitFor()
  await db.programs.update(programId, (stored) => void (stored.removed = true))
  await page.getByRole('button', { name: 'Si, planificar' }).click()
  await page.locator('#newEventModal').getByRole('alert').getByText('ya no está en tu librería').waitFor()
  await page.getByRole('button', { name: 'Cardio', exact: true }).click()
  expect(await page.locator('#cardioTextInput').inputValue()).toBe('5 km')
  expect(await page.locator('#forWeeksSelect').inputValue()).toBe('3')
})

it('A trainer with many workouts is shown the first ones, and the others as the list scrolls', async () => {
  const clientId = await absentClient('Eva', [owner])
  const numbers = Array.from({ length: 60 }, (_, index) => String(index).padStart(2, '0'))
  for (const number of numbers) await insert('workouts', { ...own, name: `Zancadas ${number}`, exercises })
  const page = await open(owner, `/clientes/${clientId}/planificacion`)

  await begin(page, '2027-06-01', 'Workout')
  await page.getByRole('radio', { name: 'Torso' }).waitFor()
  expect(await page.getByRole('radio', { name: 'Zancadas' }).count()).toBeLessThan(60)
  const list = page.getByRole('group', { name: 'Workouts' })
  await expect.poll(async () => {
    await list.evaluate((element) => element.scrollTo(0, element.scrollHeight))
    return page.getByRole('radio', { name: 'Zancadas 59' }).count()
  }).toBe(1)

  // A search shows its first matches, wherever the list was scrolled to.
  await page.locator('#searchWorkout').fill('zancadas 1')
  await page.getByRole('radio', { name: 'Zancadas 59' }).waitFor({ state: 'detached' })
  expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(0)
})

it('On a phone with large letters, the list of workouts shows at least the whole first name', async () => {
  const clientId = await absentClient('Sol', [owner])
  const long = 'Acondicionamiento cardiovascular, fortalecimiento y movilidad'
  for (const name of [`${long} 1`, `${long} 2`]) await insert('workouts', { ...own, name, exercises })
  const page = await open(owner, `/clientes/${clientId}/planificacion`, { own: 'large letters' })

  await begin(page, '2027-06-01', 'Workout')
  const first = page.getByRole('radio', { name: `${long} 1` })
  await first.waitFor()
  const hidden = () => page.getByRole('group', { name: 'Workouts' }).evaluate((list) =>
    Math.max(0, list.querySelector('li')!.clientHeight - list.clientHeight))
  await expect.poll(hidden).toBe(0)
})
