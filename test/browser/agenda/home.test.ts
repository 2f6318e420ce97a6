import dayjs from 'dayjs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer, testMember, unique } from '../../server/support'
import { button, comeBackAt, follow, press, seeSuccess, withFailingLine } from '../gestures'
import { openAs } from '../support'

type Member = Awaited<ReturnType<typeof testMember>>

let server: Awaited<ReturnType<typeof startTestServer>>
let owner: Member

beforeAll(async () => {
  server = await startTestServer({ page: 'build/page' })
  owner = await testMember(server, 'professional', 'Laura')
})
afterAll(async () => {
  owner.close()
  await server.close()
})

async function newClient(trainer: Member, name: string, week: number, more: object = {}): Promise<string> {
  const client = {
    userId: unique('user'),
    personalData: { name, surname: 'Gil', email: 'x@example.com' },
    subscriptionData: {
      professionalId: trainer.id,
      compliance: { day: 0, week, month: 70 },
      plan_name: 'Online',
      ...more,
    },
    createdAt: '2026-01-01T00:00:00.000Z',
  }
  return (await server.services.db.clients.insert(client as never))._id
}

const open = (trainer: Member, path: string, width?: number) =>
  openAs(trainer, { address: server.address, path, width })

/** More time than usual, since the machine may be busy. */
const inTime = { timeout: 5000 }

it('The home page lists the clients who need the trainer, and follows their changes', async () => {
  const { db } = server.services
  const slow = await Promise.all(Array.from({ length: 21 }, (_, index) => newClient(owner, `Ana${index}`, 50)))
  await newClient(owner, 'Aplicada', 51)
  const canceled = { canceled_at: '2026-01-02T00:00:00.000Z', current_period_end: '2099-03-09T12:00:00.000Z' }
  await newClient(owner, 'Antigua', 5, { ...canceled, archived: true })
  const leaving = await newClient(owner, 'Elena', 90, canceled)

  const page = await open(owner, '/home-profesional')
  const card = (title: string) => page.locator('.card', { hasText: title })
  const late = card('Clientes con tareas sin completar')
  const counts = () => page.locator('#clientsStatus .card-header .badge').allInnerTexts()
  await expect.poll(counts, inTime).toEqual(['21', '23', '1'])
  expect(await late.getByRole('listitem').count()).toBe(20)
  await late.getByRole('button', { name: 'Ver más' }).click()
  expect(await late.getByRole('listitem').count()).toBe(21)
  expect(await late.getByRole('button', { name: 'Ver más' }).count()).toBe(0)

  const soon = card('Suscripciones a punto de finalizar').getByRole('listitem')
  expect(await soon.allInnerTexts()).toEqual(['Elena Gil\n09 Marzo'])
  expect(await soon.getByLabel('Finalizada el').count()).toBe(0)
  await comeBackAt(page, new Date(2099, 2, 10, 12))
  await soon.getByLabel('Finalizada el').waitFor()
  await db.clients.update(slow[0]!, ({ subscriptionData }) => void (subscriptionData.compliance.week = 80))
  await db.clients.update(leaving, ({ subscriptionData }) => void (subscriptionData.archived = true))
  await expect.poll(counts, inTime).toEqual(['20', '23', '0'])
  await soon.waitFor({ state: 'detached' })
})

it('When a trainer returns to the home page, nothing moves while its lists load', async () => {
  const trainer = await testMember(server, 'professional', 'Mar')
  for (const name of ['Ana', 'Eva', 'Luz']) await newClient(trainer, name, 40)
  const page = await open(trainer, '/home-profesional')
  const stopHearing = await withFailingLine(page)
  const cards = page.locator('#clientsStatus .card')
  const heights = () => cards.evaluateAll((all) => all.map((card) => card.clientHeight))
  const loading = cards.getByLabel('Cargando')
  await cards.getByText('Luz Gil').last().waitFor()
  await expect.poll(() => loading.count(), inTime).toBe(0)
  const before = await heights()

  await page.locator('a[href="/clientes"]:visible').first().click()
  await page.waitForURL('**/clientes')
  stopHearing()
  await page.goBack()
  await loading.first().waitFor()
  expect(await heights()).toEqual(before)
})

it('The home page lists what clients have just done, the newest first', async () => {
  const trainer = await testMember(server, 'professional', 'Eva')
  const clientId = await newClient(trainer, 'Sol', 90)
  const day = new Date(Date.now() - 24 * 3600_000).toISOString().slice(0, 10)
  const tell = (type: 'workout' | 'bodyStats', text: string, hour: string) =>
    server.services.db.recentTasks.insert({
      clientId,
      professionalId: trainer.id,
      type,
      text,
      date: `${day}T${hour}:00.000Z`,
    })
  await tell('workout', 'Pierna', '10:00')
  await tell('bodyStats', 'No se dice', '18:30')

  const page = await open(trainer, '/home-profesional', 1280)
  const said = () => page.locator('.feed li > div').evaluateAll((entries) =>
    entries.map((entry) =>
      [...entry.childNodes].slice(0, -1).map((node) => node.textContent?.trim()).filter(Boolean).join(' ')))
  const before = ['Sol Gil completó sus medidas de progreso', 'Sol Gil completó el workout: Pierna']
  await expect.poll(said, inTime).toEqual(before)
  await tell('workout', 'Core', '19:00')
  await expect.poll(said, inTime).toEqual(['Sol Gil completó el workout: Core', ...before])
  trainer.close()
})

it('On a desktop, the home page shows both sessions of a day that is weeks away', async () => {
  const trainer = await testMember(server, 'professional', 'Alba')
  const day = dayjs().add(1, 'month').date(15)
  for (const hour of [9, 10]) {
    const date = day.hour(hour).minute(0).toISOString()
    await server.services.db.calEventsProf.insert({
      title: 'Entrenamiento personal', details: '', date, duration: 60, visibilityPublic: true, owner: trainer.id,
      team: trainer.id, removed: false, createtAt: date, updatedAt: date,
    })
  }
  const page = await open(trainer, '/home-profesional', 1280)
  await press(page, 'Mes siguiente')
  const cell = page.locator(`[data-date="${day.format('YYYY-MM-DD')}"]`)
  for (const hour of ['09:00', '10:00']) await cell.getByText(hour).waitFor()
  trainer.close()
})

it('On a page that stays open past midnight, the tasks of tomorrow become those of today', async () => {
  const { db } = server.services
  const [noon, past] = [[0, 12], [1, 0]].map(([days = 0, hour]) => {
    const date = new Date()
    return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hour, 5)
  }) as [Date, Date]
  const trainer = await testMember(server, 'professional', 'Nora')
  await db.calEventsProf.insert({
    title: 'Cena', details: '', date: new Date(past.getTime() + 20 * 3_600_000).toISOString(), duration: 60,
    visibilityPublic: true, owner: trainer.id, team: trainer.id, removed: false,
    createtAt: noon.toISOString(), updatedAt: noon.toISOString(),
  })
  const page = await open(trainer, '/home-profesional')
  const day = page.locator('#ulProfessionalNextTasks h3 span')
  await day.waitFor({ state: 'attached' })
  await comeBackAt(page, noon)
  await expect.poll(() => day.allInnerTexts(), inTime).toEqual(['Mañana'])
  await comeBackAt(page, past)
  await expect.poll(() => day.allInnerTexts(), inTime).toEqual(['Hoy'])
  trainer.close()
})

it('A page that is open on a journey shows dates in the new time zone, and reports it to the server', async () => {
  const trainer = await testMember(server, 'professional', 'Vera')
  const end = '2026-03-09T12:00:00.000Z'
  const plan = { canceled_at: '2026-01-02T00:00:00.000Z', current_period_end: end }
  const clientId = await newClient(trainer, 'Elena', 90, plan)
  // The time zone of a browser context cannot be changed, but that of a page in a context without one can.
  const home = (await open(trainer, '/home-profesional')).context()
  const device = await home.browser()!.newContext({ storageState: await home.storageState() })
  const page = await device.newPage()
  const emulation = await device.newCDPSession(page)
  const arriveIn = async (timezoneId: string) => {
    for (const id of ['', timezoneId]) await emulation.send('Emulation.setTimezoneOverride', { timezoneId: id })
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  }
  await arriveIn('Europe/Madrid')
  await page.goto(`${server.address}/home-profesional`)
  await page.getByText('09 Marzo').waitFor()
  await arriveIn('Pacific/Kiritimati')
  await page.getByText('10 Marzo').waitFor()
  const account = () => server.services.db.accounts.get(trainer.accountId)
  await expect.poll(account, inTime).toMatchObject({ lastActivity: { timeZone: 'Pacific/Kiritimati' } })

  // In a client's calendar, a task on the first visible day stays there, also when the month is turned.
  const month = dayjs().startOf('month')
  const monday = month.subtract((month.day() + 6) % 7, 'day')
  await server.services.db.calEvents.insert({
    clientId, type: 'bodyStats', title: 'Medidas', date: monday.toISOString(), completed: false, removed: false,
    createdAt: end,
  })
  await arriveIn('Europe/Madrid')
  await page.goto(`${server.address}/clientes/${clientId}/planificacion`)
  const cell = (day: dayjs.Dayjs) => page.locator(`[data-date="${day.format('YYYY-MM-DD')}"]`)
  const onItsDay = cell(monday).getByText('Medidas')
  await onItsDay.waitFor()
  await arriveIn('Atlantic/Canary')
  for (const turn of ['Mes siguiente', 'Mes anterior']) await press(page, turn)
  await onItsDay.waitFor()
  await arriveIn('Europe/Madrid')
  await page.getByText('Medidas').waitFor()

  // It also opens again at the month to which it was turned.
  await press(page, 'Mes siguiente')
  await arriveIn('Atlantic/Canary')
  await follow(page, 'Clientes')
  await page.waitForURL('**/clientes')
  await page.goBack()
  await cell(month.add(1, 'month').date(15)).waitFor()

  // Selected days would be others in Madrid, and those would be deleted.
  await press(page, 'Mes anterior')
  await cell(month.date(15)).dragTo(cell(month.date(17)))
  const deletes = () => button(page, 'Borrar dias').isEnabled()
  await expect.poll(deletes, inTime).toBe(true)
  await arriveIn('Europe/Madrid')
  await expect.poll(deletes, inTime).toBe(false)
  trainer.close()
})

it('A trainer who works on a page that was opened days ago counts as active today', async () => {
  const { db } = server.services
  const trainer = await testMember(server, 'professional', 'Diana')
  const page = await open(trainer, '/home-profesional')
  const lastActivity = async () => (await db.professionals.get(trainer.id))?.subscriptionData.lastActivity
  await expect.poll(lastActivity, { timeout: 10_000 }).toBeDefined()
  // At 00:30 in Madrid the owner of the team still reads the day before, since the list shows the days of UTC.
  for (const time of ['00:30', '09:00']) {
    await db.professionals.update(trainer.id, ({ subscriptionData }) => void delete subscriptionData.lastActivity)
    await comeBackAt(page, new Date(`2099-01-02T${time}+01:00`))
    await page.getByRole('link', { name: 'Clientes', exact: true }).first().click()
    await expect.poll(lastActivity, inTime).toBeDefined()
  }
  trainer.close()
})

it('A trainer gives a client access to a document, and removes it again', async () => {
  const { db } = server.services
  const entry = (name: string, visibleAllClients: boolean) => db.filesForClients.insert({
    name, description: '', visibleAllClients, docId: 'none', owner: owner.id, ownerName: 'Laura Gil', team: owner.id,
    public: false, removed: false, createdAt: '2026-01-01T00:00:00.000Z', updatedAt: '2026-01-01T00:00:00.000Z',
  })
  await entry('Calentamiento', true)
  const plan = await entry('Plan de carrera', false)
  const clientId = await newClient(owner, 'Marta', 90)
  const given = async () => (await db.clients.get(clientId))?.documents

  const page = await open(owner, `/clientes/${clientId}/documentos`)
  const names = () => page.locator('[data-row-id] .list-row-title').allInnerTexts()
  await expect.poll(names, inTime).toEqual(['Calentamiento'])

  await page.getByRole('link', { name: '+ Dar acceso a nuevos documentos' }).click()
  await page.getByRole('heading', { name: 'Dar acceso a nuevo documento' }).waitFor()
  await expect.poll(names, inTime).toEqual(['Plan de carrera'])
  await press(page, 'Dar acceso')
  await page.waitForURL('**/documentos')
  await page.getByText('Acceso al documento concedido').waitFor({ state: 'hidden' })
  await expect.poll(names, inTime).toEqual(['Plan de carrera', 'Calentamiento'])
  expect(await given()).toEqual([plan._id])

  const askToRemove = async () => {
    await press(page, 'Acciones: Plan de carrera')
    await page.getByRole('menuitem', { name: 'Quitar acceso' }).click()
  }
  await askToRemove()
  await press(page, 'No, cancelar')
  expect(await given()).toEqual([plan._id])
  await askToRemove()
  await press(page, 'Si, quitar acceso')
  await seeSuccess(page, 'Acceso al documento eliminado')
  await expect.poll(names, inTime).toEqual(['Calentamiento'])
  expect(await given()).toEqual([])

  // Access to a document for all clients cannot be removed for one of them.
  await press(page, 'Acciones: Calentamiento')
  expect(await page.getByRole('menuitem').allInnerTexts()).toEqual(['Ver'])
})
