import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import { memberPassword } from '../../server/support'
import { seeSuccess } from '../gestures'
import { browserTeam, lineFaults, signIn } from '../support'

const { db, owner, newClient, open } = await browserTeam()
/** Tomorrow, so that the tasks are not past if midnight passes during the test. */
const tomorrow = dayjs().add(1, 'day').startOf('day')

it('A client logs a cardio task, and can correct his result later, even offline', async () => {
  const client = await newClient('Ana')
  const eventId = await owner.call('addEventToClient', {
    clientId: client.id, type: 'cardio', title: 'Correr', date: tomorrow.toISOString(), activity: 'Running',
    cardioText: '5 km',
  })
  const page = await open(client, '/dashboard-cliente', { expected: lineFaults })
  let isHeard = true
  await page.routeWebSocket('**/socket', (line) => {
    const server = line.connectToServer()
    line.onMessage((message) => isHeard && server.send(message))
  })
  await page.reload()
  const distance = page.getByLabel('Distancia recorrida')
  const save = page.getByRole('button', { name: 'Guardar' })

  await page.getByRole('button', { name: 'Cardio' }).click()
  await page.getByRole('radio', { name: '4' }).check()
  await page.reload()
  await distance.fill('cinco')
  await save.click()
  await page.getByText('Escribe un número').waitFor()
  await distance.fill('5,2')
  await save.click()
  await seeSuccess(page, 'Cardio guardado con éxito')

  await page.getByRole('button', { name: 'Cardio' }).click()
  expect(await distance.inputValue()).toBe('5,2')
  await page.getByLabel('Comentarios y notas').fill('Con viento')
  // The page does not know yet that the connection is lost.
  isHeard = false
  await save.click()
  await page.context().setOffline(true)
  await page.getByText('está a salvo en este dispositivo').waitFor()
  await page.waitForURL('**/dashboard-cliente')
  // Longer than a subscription stays open after its screen.
  await page.waitForTimeout(3200)
  await page.getByRole('button', { name: 'Cardio' }).click()
  await distance.fill('5,4')
  await save.click()
  await page.waitForURL('**/dashboard-cliente')
  isHeard = true
  await page.context().setOffline(false)
  await expect.poll(() => db.calEvents.get(eventId)).toMatchObject({
    completed: true, resultCardio: { target: { distance: '5.4', calories: '' }, comments: 'Con viento', rpe: '4' },
  })
})

it('A client records an activity of his own, about which his trainer is told once, and deletes it', async () => {
  const client = await newClient('Bea')
  const page = await open(client, '/registrar-actividad-fisica')
  const button = (name: string) => page.getByRole('button', { name })

  await page.getByLabel('Título').fill('Pádel')
  await page.reload()
  await button('Guardar').click()
  await page.getByText('Debes completar la fecha y el título').waitFor()
  await page.getByLabel('Fecha').fill(tomorrow.format('YYYY-MM-DD'))
  await page.getByLabel('Horas').fill('1')
  await button('Guardar').dblclick()

  await button('Pádel').click()
  await page.getByText('1h', { exact: true }).waitFor()
  const events = () => db.calEvents.find({ clientId: client.id })
  expect(await events()).toMatchObject([{ date: tomorrow.toISOString(), completed: true }])
  await expect.poll(() => db.recentTasks.find({ clientId: client.id })).toMatchObject([{ text: 'Pádel' }])

  await button('Eliminar').click()
  await button('Si, eliminar').click()
  await page.waitForURL('**/dashboard-cliente')
  expect(await events()).toMatchObject([{ removed: true }])
})

it('A client answers his questionnaires, which are read-only afterwards', async () => {
  const client = await newClient('Eva')
  const asking = (name: string, ...asked: string[]) => ({ name, questions: asked.map((question) => ({ question })) })
  await owner.call('sendInitialForm', client.id, asking('Hábitos', '¿Duermes?', '¿Fumas?'))
  await owner.call('sendInitialForm', client.id, asking('Revisión', '¿Qué tal?'))
  const page = await open(client, '/dashboard-cliente')
  const button = (name: string) => page.getByRole('button', { name })

  for (const [question, answer] of [['2 -- ¿Fumas?', 'No,\nnunca'], ['1 -- ¿Qué tal?', 'Bien']] as const) {
    await button('Completar').first().click()
    await page.getByLabel(question).fill(answer)
    // Phones reload a page that has been in the background for long.
    await page.reload()
    await page.getByLabel(question).waitFor()
    const form = page.url()
    await page.goBack()
    await button('Seguir editando').waitFor()
    await page.goForward()
    await button('Seguir editando').waitFor({ state: 'detached' })
    await page.waitForURL(form)
    await page.goBack()
    await button('Seguir editando').click()
    await page.waitForURL(form)
    await button('Guardar').click()
    await button('No, atras').click()
    await button('Guardar').click()
    await button('Si, enviar').click()
    await page.waitForURL('**/dashboard-cliente')
  }
  await expect.poll(async () => (await db.clients.get(client.id))?.personalData).toMatchObject({
    initialForm: [{ answer: '' }, { answer: 'No,\nnunca' }],
    forms: [{ formCompleted: true, questions: [{ answer: 'Bien' }] }],
  })

  await page.goto('/completar-formulario-inicial')
  await page.getByText('nunca').waitFor()
  expect(await button('Guardar').count()).toBe(0)
})

it('Unsent answers stay on the phone for a month, but are not shown to another person who signs in', async () => {
  const [ana, bea] = [await newClient('Ana'), await newClient('Bea')]
  const form = { name: 'Salud', questions: [{ question: '¿Tomas algo?' }] }
  for (const { id } of [ana, bea]) await owner.call('sendInitialForm', id, form)
  const page = await open(ana, '/completar-formulario-inicial', { expected: /permiso/ })
  const answer = page.getByLabel('¿Tomas algo?')
  await answer.fill('Algo muy mío')

  /** Returns the answer that the form shows if the app is opened again at that time. */
  async function foundAt(time: dayjs.Dayjs): Promise<string> {
    const storageState = await page.context().storageState({ indexedDB: true })
    const phone = await page.context().browser()!.newContext({ storageState })
    await phone.clock.setFixedTime(time.toDate())
    const opened = await phone.newPage()
    await opened.goto(page.url())
    return opened.getByLabel('¿Tomas algo?').inputValue()
  }
  await expect.poll(() => foundAt(dayjs())).toBe('Algo muy mío')
  expect(await foundAt(dayjs().add(31, 'days'))).toBe('')

  await page.goto('/dashboard-cliente')
  await page.getByRole('button', { name: 'Completar' }).waitFor()
  const stored = async () => JSON.stringify(await page.context().storageState({ indexedDB: true }))
  expect(await stored()).toContain('muy mío')
  await db.accounts.update(ana.accountId, (account) => void (account.logins = []))
  const complete = () => page.getByRole('button', { name: 'Completar' }).click()
  await signIn(page, bea.email, memberPassword)
  await complete()
  await answer.waitFor()
  expect(await answer.inputValue()).toBe('')

  // Her answer is still there, since she did not sign out: her login was ended elsewhere.
  await page.goto('/opciones-cliente')
  await page.getByRole('button', { name: 'Cerrar sesión' }).click()
  await signIn(page, ana.email, memberPassword)
  await complete()
  await expect.poll(() => answer.inputValue()).toBe('Algo muy mío')
})

it('Offline, screens for the gym open and others say why not; after an update a screen is loaded again', async () => {
  const faults = /ERR_|404|preload|fetch|CLOS/
  const page = await open(await newClient('Noa'), '/dashboard-cliente', { expected: faults })
  const link = (name: string) => page.getByRole('link', { name })
  await link('Registrar actividad').waitFor()
  // Waits until all preloaded files are there.
  await page.waitForFunction(() => [...document.querySelectorAll<HTMLLinkElement>('link[href*="/assets/"]')]
    .every(({ href }) => performance.getEntriesByName(href).length))

  await page.context().setOffline(true)
  await link('Más').click()
  await page.getByText('Podrás abrir esta pantalla').waitFor()
  await link('Registrar actividad').click()
  await page.getByRole('button', { name: 'Volver' }).click()

  await page.context().setOffline(false)
  await link('Más').click()
  await link('Documentos compartidos').waitFor()

  let isFormer = true
  page.on('request', (request) => void (isFormer &&= !request.isNavigationRequest()))
  await page.route('**/viewDocuments-*.js', (file) => (isFormer ? file.fulfill({ status: 404 }) : file.continue()))
  await Promise.all([page.waitForEvent('load'), link('Documentos compartidos').click()])
  await page.getByRole('heading', { name: 'Documentos' }).waitFor()
})
