import dayjs from 'dayjs'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { not } from '@/both/platform/selector'
import { comeBackAt, seeSuccess, withFailingLine } from '../gestures'
import { browserTeam } from '../support'
import { flawsOf } from '../walk/flaws'

const { db, owner, collaborator, client, absentClient, insert, newOwner, open } = await browserTeam()

const today = dayjs().startOf('day')
const inDays = (days: number) => today.add(days, 'day')
const buttonOf = (page: Page) => (name: string | RegExp) => page.getByRole('button', { name, exact: true })

it('On a phone a trainer adds a weekly event, edits one of its dates, adds another event, and deletes it', async () => {
  const page = await open(owner, '/home-profesional/next-task')
  const button = buttonOf(page)
  const title = page.getByLabel('Título del evento')
  const stored = async () => (await db.calEventsProf.find({ team: owner.id, removed: false }))
    .map((event) => `${event.date} ${event.title} ${event.duration}`).sort()
  const at = (days: number) => inDays(days).hour(9).minute(5).toISOString()
  async function fillIn(name: string, days: number): Promise<void> {
    await button('Añadir nueva tarea').click()
    await button(/^Crear Evento/).click()
    expect(await title.inputValue()).toBe('')
    await title.fill(name)
    await page.getByLabel('Hora del evento').fill('09:05')
    await page.getByLabel('Fecha del evento').fill(inDays(days).format('YYYY-MM-DD'))
  }

  await fillIn('Reunión', 2)
  await page.locator('label:has(#repeatRadioYes)').click()
  await page.getByLabel('Durante cuántas semanas').fill('2')
  expect(await flawsOf(page)).toEqual([])
  await button('Guardar').click()
  await seeSuccess(page, 'Evento creado con éxito')

  await button(/^Reunión/).click()
  await button('Editar').click()
  await page.getByLabel('Duración del evento').fill('01:30')
  await button('Guardar').click()
  await seeSuccess(page, 'Evento actualizado con éxito')

  // An edit that is discarded after Escape does not appear in the next event.
  await button(/^Reunión/).click()
  await button('Editar').click()
  await title.fill('Olvidado')
  await page.keyboard.press('Escape')
  await button('Descartar').click()
  await fillIn('Médico', 3)
  await button('Guardar').click()
  await seeSuccess(page, 'Evento creado con éxito')
  expect(await stored()).toEqual([`${at(2)} Reunión 90`, `${at(3)} Médico 0`, `${at(9)} Reunión 0`])

  await button(/^Médico/).click()
  await button('Eliminar').click()
  await button('Si, eliminar').click()
  await seeSuccess(page, 'El evento se ha eliminado correctamente')
  expect(await page.locator('.agenda-row .list-row-title').allInnerTexts()).toEqual(['Reunión'])
})

it('On a page that stays open, the agenda moves on once its week is over, but not from an earlier week', async () => {
  const page = await open(owner, '/home-profesional/schedule', { width: 1280 })
  const seeToday = () => page.locator('.calendar-week .is-today').first().waitFor()
  const turn = (name: string) => page.getByLabel(name).click()
  await buttonOf(page)('semana').click()
  await seeToday()
  // The second time, the week that the trainer had turned to is over as well.
  for (const days of [7, 21]) {
    await comeBackAt(page, inDays(days).toDate())
    await seeToday()
    await turn('Semana siguiente')
  }
  for (const _ of [28, 21, 14]) await turn('Semana anterior')
  await comeBackAt(page, inDays(28).toDate())
  for (const _ of [14, 21, 28]) await turn('Semana siguiente')
  await seeToday()
})

it('A trainer plans a session for two tags, edits it while a client books it, and deletes it', async () => {
  const both = await absentClient('Ana', [collaborator], { tags: ['Fuerza', 'Yoga'] })
  await absentClient('Bea', [collaborator], { tags: ['Yoga'] })
  await db.professionals.update(owner.id, (record) => void (record.clientTags = ['Fuerza', 'Yoga']))
  const video = (name: string) =>
    insert('videoSessions', { name, url: `https://example.com/${name}`, team: owner.id, removed: false })
  const stored = () => db.liveSessions.findOne({ team: owner.id, removed: not(true) })

  const page = await open(owner, '/sesiones-directo', { width: 1280 })
  const button = buttonOf(page)
  await button('Añadir nueva sesión').click()
  await page.getByLabel('Título de la sesión').fill('Pilates')
  await page.locator('#sessionDateInput').fill(today.add(1, 'month').format('YYYY-MM-DD'))
  await page.locator('#sessionTimeInput').fill('23:59')
  await page.getByLabel('Poner sesión ya subida').check()
  await button('Crear sesión').click()
  await page.getByText('Añade antes un video').waitFor()
  await video('Abdomen')
  await video('Espalda')
  await page.getByLabel('Selecciona la sesión en video').selectOption({ label: 'Espalda' })
  await page.getByLabel('Reservable').selectOption({ label: 'Si' })
  await page.getByLabel('Límite de plazas').fill('5')
  for (const tag of ['Yoga', 'Fuerza']) await page.locator('#selectFindTags').fill(`${tag},`)
  await page.locator('#selectFindTags').blur()
  await button('Invitar a todos (1)').click()
  expect(await flawsOf(page)).toEqual([])
  await button('Crear sesión').dblclick()
  await seeSuccess(page, 'Sesión creada con éxito')
  const made = { joinURL: 'https://example.com/Espalda', source: 'session', public: true, limit: '5', tags: 'public' }
  expect(await db.liveSessions.find({ team: owner.id })).toMatchObject([{ ...made, participants: [both] }])

  await page.goto(`/clientes/${both}/planificacion`)
  await button('Mes siguiente').click()
  await page.locator('.calendar-entry', { hasText: 'Pilates' }).click()
  await button('Ir a edición').click()
  await button('Editar').click()
  await page.getByLabel('Título de la sesión').fill('Pilates suave')
  const { _id: sessionId, day } = (await stored())!
  await client.call('addNewParticipantLiveSession', sessionId, client.id)
  const moved = { day: dayjs(day).add(40, 'day').toISOString(), date: dayjs(day).add(40, 'day').hour(18).toISOString() }
  const [copy] = await db.calEvents.find({ clientId: both, type: 'liveSession' })
  await owner.call('updateEventToClient', { date: moved.day, payload: { date: moved.date } }, copy!._id)
  await expect.poll(() => page.locator('#sessionDateInput').inputValue()).toBe(dayjs(moved.day).format('YYYY-MM-DD'))
  await button('Quitar a Ana Gil').click()
  await button('Guardar').click()
  await seeSuccess(page, 'Sesión en directo editada con éxito')
  expect(await stored()).toMatchObject({ ...made, ...moved, title: 'Pilates suave', participants: [client.id] })
  expect(await page.locator('.goToPlanning').allInnerTexts()).toEqual(['Marta Gil'])

  await button('Eliminar').click()
  await button('Si, eliminar').click()
  await page.getByText('No tienes sesiones programadas').waitFor()
  expect(await stored()).toBeUndefined()
})

it('Editing an event or a session does not undo a colleague\'s change that the page has not received', async () => {
  const event = {
    title: 'Curso', details: '', date: inDays(1).hour(9).toISOString(), duration: 30, visibilityPublic: true,
  }
  const eventId = await owner.call('createCalEventProf', event)
  const start = inDays(1).hour(10).toISOString()
  const outline = [60, 'UTC', [] as string[], 'https://example.com', 'online', 'live', false, ''] as const
  const day = inDays(1).toISOString()
  const sessionId = await owner.call('createMeeting', 'public', day, 'Yoga', '', start, ...outline)

  const page = await open(owner, '/home-profesional/next-task')
  const button = buttonOf(page)
  async function editMeanwhile(row: RegExp, title: string, meanwhile: () => Promise<unknown>): Promise<void> {
    const loseLine = await withFailingLine(page)
    await button(row).click()
    await button('Editar').click()
    await page.getByLabel('Título').fill(title)
    loseLine()
    await meanwhile()
    await button('Guardar').click()
  }

  const later = { date: inDays(3).hour(18).toISOString(), duration: 45 }
  await editMeanwhile(/^Curso/, 'Equipo', () => collaborator.call('editCalEventProf', eventId, { ...event, ...later }))
  await expect.poll(() => db.calEventsProf.get(eventId)).toMatchObject({ ...later, title: 'Equipo' })

  const moved = { day: inDays(3).toISOString(), date: later.date }
  await editMeanwhile(/^Yoga/, 'Pilates', () =>
    collaborator.call('editMeeting', ['Fuerza'], moved.day, sessionId, '', '', moved.date, ...outline, {
      opened: [], changed: ['day', 'date', 'tags'], known: null,
    }))
  await expect.poll(() => db.liveSessions.get(sessionId))
    .toMatchObject({ ...moved, title: 'Pilates', tags: ['Fuerza'], joinURL: 'https://example.com' })
})

it('A trainer who moves a session is told that a colleague has moved it first, and both may delete it', async () => {
  const [day, start] = [inDays(2).toISOString(), inDays(2).hour(10).toISOString()]
  const outline = [60, 'UTC', [] as string[], 'https://example.com', 'online', 'live', false, ''] as const
  const sessionId = await collaborator.call('createMeeting', 'public', day, 'Remo', '', start, ...outline)
  const page = await open(owner, '/sesiones-directo', { width: 1280 })
  const button = buttonOf(page)
  await page.getByText('Remo').click()
  await button('Editar').click()
  await page.locator('#sessionDateInput').fill(inDays(4).format('YYYY-MM-DD'))
  const [theirs, date] = [inDays(5).toISOString(), inDays(5).hour(10).toISOString()]
  await collaborator.call('editMeeting', 'public', theirs, sessionId, 'Remo', '', date, ...outline, {
    opened: [], changed: ['day', 'date'], known: null,
  })
  await button('Guardar').click()
  await page.getByText(`«${inDays(5).format('DD/MM/YYYY')}»`).waitFor()
  await button('Guardar los míos').click()
  await seeSuccess(page, 'Sesión en directo editada con éxito')
  expect(await db.liveSessions.get(sessionId)).toMatchObject({ day: inDays(4).toISOString() })

  await button('Eliminar').click()
  await button('Si, eliminar').waitFor()
  await collaborator.call('deleteMeeting', sessionId)
  await button('Si, eliminar').click()
  await seeSuccess(page, 'La sesión se ha eliminado correctamente')
})

it('A collaborator repeats a session for a tag, invites clients, and goes offline while it is saved', async () => {
  await db.professionals.update(owner.id, (record) => void (record.clientTags = ['Fuerza', 'Yoga']))
  await db.professionals.update(collaborator.id, (record) => void (record.notifications = { task: true }))
  for (let count = 10; count < 35; count++) await absentClient(`Socia ${count}`, [collaborator], { tags: ['Fuerza'] })
  const guest = await absentClient('Íñigo', [collaborator])
  await absentClient('Íñigo Ajeno', [owner])
  const leaving = await absentClient('Abel', [collaborator])
  const archived = await absentClient('Ada', [collaborator])

  const page = await open(collaborator, '/login')
  const button = buttonOf(page)
  let isCutOnce = false
  await page.routeWebSocket(/socket/, (line) => {
    const server = line.connectToServer()
    line.onMessage((message) => {
      server.send(message)
      if (isCutOnce || !String(message).includes('createMeeting')) return
      isCutOnce = true
      server.onMessage(() => line.close())
    })
  })
  await page.goto('/home-profesional/schedule/week')
  await button('Añadir nueva tarea').waitFor()
  await expect.poll(async () => (await db.professionals.get(collaborator.id))?.notifications?.task).toBe(false)
  await button('Añadir nueva tarea').click()
  await button(/^Crear Sesión/).click()
  await page.getByLabel('Título de la sesión').fill('Circuito')
  await page.locator('#sessionDateInput').fill('2031-03-25')
  await page.locator('#sessionTimeInput').fill('18:00')
  await page.locator('#sessionType').selectOption({ label: 'Presencial' })
  await page.locator('label:has(#repeatRadioYes)').click()
  await page.getByLabel('Durante cuántas semanas').fill('2')
  // A year with one digit too many can be corrected.
  for (const year of [20311, 2031]) await page.locator('#sessionDateInput').fill(`${year}-03-25`)
  await page.getByLabel('Reservable').selectOption({ label: 'Si, sólo con etiquetas' })
  await page.getByLabel('Límite de plazas').fill('8')
  await page.locator('#selectFindTagsClients').fill('Fuerza,')
  await page.locator('#selectFindTagsClients').blur()

  const offered = () => button(/^Invitar a (?!todos)/).count()
  await expect.poll(offered).toBe(20)
  await button('Ver más').click()
  await expect.poll(offered).toBeGreaterThanOrEqual(25)
  await page.getByLabel('Invitar clientes').fill('iñi')
  await expect.poll(offered).toBe(1)
  await button('Invitar a Íñigo Gil').click()
  for (const name of ['Abel', 'Ada']) {
    await page.getByLabel('Invitar clientes').fill(name)
    await button(`Invitar a ${name} Gil`).click()
  }
  await owner.call('deassignPt', collaborator.id, leaving)
  await owner.call('archiveClient', archived)
  for (const name of ['Abel', 'Ada']) await button(`Quitar a ${name} Gil`).waitFor({ state: 'detached' })
  expect(await flawsOf(page)).toEqual([])
  await button('Crear sesión').click()
  // Without a connection the dialog does not wait for the answer.
  await page.locator('#newSessionModalId').waitFor({ state: 'hidden' })

  // Summer time begins between the two dates.
  const made = { public: false, tags: ['Fuerza'], limit: '8', participants: [guest] }
  expect(isCutOnce).toBe(true)
  await expect.poll(() => db.liveSessions.sorted({ owner: collaborator.id, removed: not(true) }, 'date', 10))
    .toMatchObject([{ ...made, date: '2031-03-25T17:00:00.000Z' }, { ...made, date: '2031-04-01T16:00:00.000Z' }])
  expect(await db.calEvents.count({ clientId: guest })).toBe(2)
})

it('A trainer without a team sees his past sessions, and can invite clients who are assigned to nobody', async () => {
  const eva = await newOwner('Eva')
  await absentClient('Sol', [], {}, eva)
  for (let days = 1; days <= 12; days++) {
    const date = inDays(-days).toISOString()
    await eva.call('createMeeting', 'public', date, `Día ${days}`, '', date, 45,
      'UTC', [], '', 'face2face', null, false, 0)
  }
  const page = await open(eva, '/sesiones-directo')
  const button = buttonOf(page)
  const last = page.locator('.selectSession .list-row-title').last()

  await page.getByRole('tab', { name: 'Sesiones pasadas' }).click()
  expect(await last.innerText()).toBe('Día 10')
  await button('Cargar Mas').click()
  await button('Cargar Mas').waitFor({ state: 'detached' })
  expect(await last.innerText()).toBe('Día 12')

  await button('Editar Día 12').click()
  await button('Invitar a Sol Gil').click()
  await page.keyboard.press('Escape')
  await button('Descartar').click()
  await button('Editar Día 12').click()
  await page.getByText('No has invitado a nadie todavía').waitFor()
})

it('A trainer who invites a client is told that no mail reaches him, and not again at the next edit', async () => {
  const personalData = { name: 'Gala', surname: 'Gil', email: 'gala@example.com', isEmailUnconfirmed: true }
  const guest = await absentClient('Gala', [owner], { personalData })
  const outline = [60, 'UTC', [] as string[], 'https://example.com', 'online', 'live', false, ''] as const
  const start = inDays(1).hour(10).toISOString()
  const sessionId = await owner.call('createMeeting', 'public', inDays(1).toISOString(), 'Zumba', '', start, ...outline)

  const page = await open(owner, '/home-profesional/next-task')
  const button = buttonOf(page)
  const warning = page.getByText('Sin correo para Gala Gil')
  await button(/^Zumba/).click()
  await button('Editar').click()
  await button('Invitar a Gala Gil').click()
  await page.getByText('menos a Gala Gil: falta confirmar su email').waitFor()
  await button('Guardar').click()
  await warning.waitFor()
  expect((await db.liveSessions.get(sessionId))?.participants).toEqual([guest])
  await warning.waitFor({ state: 'hidden' })

  await button(/^Zumba/).click()
  await button('Editar').click()
  await page.getByLabel('Título').fill('Zumba suave')
  await button('Guardar').click()
  await expect.poll(async () => (await db.liveSessions.get(sessionId))?.title).toBe('Zumba suave')
  await page.getByText('Zumba suave').first().waitFor()
  expect(await warning.count()).toBe(0)
})

it('An owner sees in the editor that the trainer of a class has left, and assigns it to another one', async () => {
  const start = inDays(1).hour(10).toISOString()
  const session = await insert('liveSessions', {
    title: 'Zumba', details: '', date: start, day: inDays(1).toISOString(), timeZone: 'UTC', duration: 60,
    participants: [], public: true, limit: '', tags: 'public', sessionType: 'face2face', joinURL: '',
    owner: 'gone', team: owner.id, removed: false, createdAt: start,
  })
  const page = await open(owner, '/sesiones-directo')
  await buttonOf(page)('Editar Zumba').click()
  const trainer = page.getByLabel('Entrenador', { exact: true })
  await expect.poll(() => trainer.locator('option:checked').innerText()).toBe('Ya no está')
  await trainer.selectOption(collaborator.id)
  await buttonOf(page)('Guardar').click()
  await expect.poll(async () => (await db.liveSessions.get(session))?.owner).toBe(collaborator.id)
})

it('A collaborator sees his own clients in a class, and only the number of all others', async () => {
  const guests = [await absentClient('Ana', [collaborator]), await absentClient('Bea', [owner])]
  const start = inDays(1).hour(10).toISOString()
  const sessionId = await collaborator.call('createMeeting', 'public', inDays(1).toISOString(), 'Funcional', '', start,
    60, 'UTC', [], '', 'face2face', null, true, '')
  await db.liveSessions.update(sessionId, (session) => void (session.participants = guests))

  const page = await open(collaborator, '/home-profesional/next-task')
  await buttonOf(page)(/^Funcional/).click()
  await page.getByText('Participantes que no tienes asignados: 1').waitFor()
  expect(await page.getByLabel('Participantes').getByRole('listitem').allInnerTexts()).toEqual(['Ana Gil'])
})

it('The list of a full Sunday stays inside the window', async () => {
  const noa = await newOwner('Noa')
  const sunday = inDays((7 - today.day()) % 7)
  const event = { title: 'Reunión con todo el equipo', details: '', duration: 30, visibilityPublic: true }
  const hours = Array.from({ length: 12 }, (_, hour) => sunday.hour(hour + 8).toISOString())
  await noa.call('createCalEventProf', { ...event, date: sunday.toISOString() }, hours)

  const page = await open(noa, '/home-profesional/schedule', { width: 1280 })
  await page.locator('.calendar-more:visible').click()
  const list = page.locator('.calendar-popover')
  await list.getByText(event.title).last().waitFor()
  const { x, width } = (await list.boundingBox())!
  expect(x + width).toBeLessThanOrEqual(1280)
})
