import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { memberPassword, unique } from '../../server/support'
import { longAgo } from '../../server/team'
import { keptDraft, seeSuccess } from '../gestures'
import { browserTeam, signIn } from '../support'

const voucher = (name: string, consumedSessions: number, expirationDate: string) =>
  ({ id: name, name, sessions: '10', consumedSessions, expirationDate })
const sessionVouchers = [
  voucher('Vigente', 9, '2999-01-01'), voucher('Viejo', 2, '2020-05-01'), voucher('Gastado', 10, ''),
]

const { db, owner, client, newClient, insert, open } =
  await browserTeam({ client: { subscriptionData: { sessionVouchers } } })

it('A client\'s hub shows his vouchers and his plan, follows their changes, and leads to his videos', async () => {
  for (const completed of [true, true, false]) {
    await insert('calEvents', { clientId: client.id, type: 'cardio', title: 'Correr', date: longAgo, completed })
  }
  for (const [name, ...tags] of [['YOGA (suave)', 'Calma'], ['Yoga fuerte', 'Fuerza'], ['Remo']]) {
    await owner.call('addVideoSessionPrivate', { name: name!, url: '', description: '', tags, visibility: -1 })
  }
  const page = await open(client, '/opciones-cliente')
  const shown = () => page.locator('main').innerText()

  await page.getByText('2 Entrenamientos completados').waitFor()
  expect(await shown()).toMatch(/Quedan 1 sesiones.*9\/10.*Caducado el 01 Mayo 2020.*Historial de bonos/s)
  expect(await shown()).not.toMatch(/Gastado|Quedan 8|Plan:|Productos/)

  await db.clients.update(client.id, ({ subscriptionData }) => {
    const ending = { cancel_at_period_end: true, current_period_end: '2030-03-01T10:00:00.000Z' }
    Object.assign(subscriptionData, { status: 'active', plan_name: 'Online', ...ending })
  })
  await expect.poll(shown).toMatch(/Plan: Online.*se cancelará el 01 Marzo 2030/s)
  // His card was refused for so long that the plan ended within a period, which is over by now.
  await db.clients.update(client.id, ({ subscriptionData }) => {
    const dates = { canceled_at: '2026-02-10T10:00:00.000Z', current_period_end: '2026-02-25T10:00:00.000Z' }
    Object.assign(subscriptionData, { status: 'canceled', cancel_at_period_end: false, ...dates })
  })
  await expect.poll(shown).toContain('Terminó el 10 Febrero 2026')

  // A trainer who has not entered his name yet is shown by the name of his business.
  const nameless = { name: '', surname: '', business: 'ESTUDIO GIL' }
  await db.professionals.update(owner.id, ({ personalData }) => void Object.assign(personalData, nameless))
  await expect.poll(shown).toContain('ESTUDIO GIL')

  await page.getByRole('link', { name: 'Sesiones en video' }).click()
  const videos = () => page.locator('.found h2').allTextContents()
  const search = page.getByPlaceholder('Busca sesiones por nombre')
  await search.fill('a (')
  await expect.poll(videos).toEqual(['YOGA (suave)'])
  await search.fill('')
  await page.getByLabel('Filtrar por etiquetas').first().click()
  await page.getByRole('option', { name: 'Fuerza' }).click()
  await expect.poll(videos).toEqual(['Yoga fuerte'])
})

it('A client saves his profile while its photo is uploading, changes his email, and signs in with it', async () => {
  const page = await open(client, '/editar-perfil', { expected: /Ya existe/ })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await page.route('**/files/uploads/*', (upload) => pause(400).then(() => upload.continue()))

  await page.getByLabel('Nombre').fill('maría')
  await page.getByLabel('teléfono').fill('600 111 222')
  await page.getByLabel('Altura(cm)').fill('1,78')
  await button('Actualizar perfil').click()
  await page.getByText('Escribe la altura en centímetros').waitFor()
  await page.getByLabel('Altura(cm)').fill('170')
  // A change by his trainer meanwhile neither replaces what he has typed, nor is undone by his save.
  const corrected = { _id: client.id, name: 'Otra', surname: 'Gil', notes: 'Asma', phone: '1', height: '171' }
  await owner.call('updateClientAccount', corrected)
  await expect.poll(() => page.getByLabel('Observaciones').inputValue()).toBe('Asma')
  await page.getByLabel('Seleccionar foto de perfil').setInputFiles('server/demo/pictures/marta.jpg')
  await button('Actualizar perfil').click()
  await page.getByText('«OTRA»').waitFor()
  await button('Guardar los míos').click()
  await seeSuccess(page, 'Perfil actualizado con éxito')
  const photo = async () => (await db.Images.findOne({ 'meta.clientId': client.id }))?._id
  await expect.poll(async () => (await db.clients.get(client.id))?.imgId === (await photo() ?? 'none')).toBe(true)
  expect(await db.clients.get(client.id))
    .toMatchObject({ personalData: { name: 'MARÍA', notes: 'Asma' }, evolution: { height: '171' } })

  const email = `${unique('maria')}@example.com`
  await page.getByLabel('Sección').selectOption({ label: 'Cuenta y contraseña' })
  await button('Cambiar email').click()
  await page.getByPlaceholder('Email').fill(owner.email)
  await page.getByLabel('Contraseña actual', { exact: true }).fill(memberPassword)
  await button('Confirmar').click()
  await page.getByText('Ya existe una cuenta con este email.').waitFor()
  await page.getByPlaceholder('Email').fill(email)
  await button('Confirmar').click()
  await page.getByText(email).waitFor()

  await page.goto('/opciones-cliente')
  await page.getByRole('button', { name: 'Cerrar sesión' }).click()
  await page.waitForURL('**/login-clientes')
  await expect.poll(async () => (await page.context().cookies()).map(({ name }) => name)).not.toContain('login')
  await signIn(page, email, memberPassword)
  await page.waitForURL('**/dashboard-cliente')
})

it('A client who leaves with an unsaved photo is asked first, and still has it after a reload', async () => {
  const ana = await newClient('Ana')
  const page = await open(ana, '/editar-perfil')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await page.getByLabel('Seleccionar foto de perfil').setInputFiles('server/demo/pictures/marta.jpg')
  await keptDraft(page, 'imgId')
  await button('Volver').click()
  await button('Seguir editando').click()
  await page.reload()
  await expect.poll(() => page.getByAltText('Avatar').getAttribute('src')).toMatch(/^blob:|Images/)
  await page.getByLabel('teléfono').fill('600')
  await button('Actualizar perfil').click()
  await seeSuccess(page, 'Perfil actualizado con éxito')
  expect((await db.clients.get(ana.id))?.imgId).toBe((await db.Images.findOne({ 'meta.clientId': ana.id }))?._id)
})
